import { FOREIGN_PAGES, isBrowserKey, isReloadKey } from '@pelmoria/contract'
import type { PageBridge } from '../../desktop-platform'
import { pageChannels } from './channels'
import { hideBrowserMenu, preventNavigation } from './guards'
import { soundSwitch } from './sound'
import { nameWindow, reportState, reportUse } from './state'
import { wireFormat } from './wire-format'

/** The global function with which a page sends to the process. Removed before the page's own scripts run. */
export const BINDING = 'pelmoriaPort'
/** The global object through which the main process calls functions in the page. */
export const RECEIVER = 'pelmoriaReceiver'

/**
 * The script that runs in every new document before the document's own scripts. The functions are inserted as text, so
 * they can use only their arguments and the page's globals.
 */
export function pageScript(
  title: string,
  bridge: PageBridge<never>,
  bridgeData: unknown,
  ownScript = '',
): string {
  return `{
    const port = globalThis.${BINDING}
    delete globalThis.${BINDING}
    ;(${hideBrowserMenu})(globalThis)
    if (globalThis.top === globalThis) { // frames inside the page get no connection to the process
      const { pack, unpack } = (${wireFormat})()
      const tell = (message) => port(pack(message))
      tell({ type: 'document' })
      const { channels, ...receiver } = (${pageChannels})(globalThis, tell, unpack)
      const tellState = (${reportState})(globalThis, tell, '${FOREIGN_PAGES}')
      ;(${reportUse})(globalThis, tell, '${FOREIGN_PAGES}')
      const setMuted = (${soundSwitch})(globalThis)
      Object.defineProperty(globalThis, '${RECEIVER}', { value: Object.freeze({ ...receiver, tellState, setMuted }) });
      (${preventNavigation})(globalThis, tell, ${isBrowserKey}, ${isReloadKey});
      (${nameWindow})(globalThis, tell, ${JSON.stringify(title)});
      (${bridge})(channels, ${JSON.stringify(bridgeData)});
      ${ownScript}
    }
  }`
}
