import type { CONTRACT_VERSION, DesktopShell, EngineClient, EngineReply } from '@pelmoria/contract'
import type { PageChannels } from '../platform'

/**
 * Gives the page its two ways out: `pelmoria` to the engine and `pelmoriaShell` to the desktop. It is sent to
 * the page as text, so it must not use anything outside itself.
 */
export function pageBridge({ request, message, on, pathForFile }: PageChannels): void {
  const pelmoria = {
    version: 9 satisfies typeof CONTRACT_VERSION,
    call: async (method, params) => {
      const reply = (await request('engine:call', { method, params })) as EngineReply
      if ('error' in reply) throw new Error(reply.error)
      return reply.result as never
    },
    onEvent: (listener) => on('engine:event', (event) => listener(event as never)),
  } satisfies EngineClient & { version: number }

  const shell = {
    pickFolder: () => request('shell:pickFolder') as Promise<string | null>,
    openPath: (path) => request('shell:openPath', path) as Promise<void>,
    showInFolder: (path) => request('shell:showInFolder', path) as Promise<void>,
    openExternal: (url) => request('shell:openExternal', url) as Promise<void>,
    pathForFile,
    notices: {
      viewing: (onScreen) => message('notices:viewing', onScreen),
      onOpen: (listener) => on('notices:open', (target) => listener(target as never)),
    },
  } satisfies DesktopShell

  Object.assign(globalThis, { pelmoria, pelmoriaShell: shell })
}
