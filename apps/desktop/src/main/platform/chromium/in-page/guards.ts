import type { isBrowserKey, isReloadKey } from '@pelmoria/contract'
import type { Tell } from './messages'
import type { Page, PageEvent } from './page'

/**
 * The page stays where it is: every other address goes to the process, which may open it elsewhere. Closing the
 * window asks the process, too.
 */
export function keepPageInPlace(
  page: Page,
  tell: Tell,
  isTaken: typeof isBrowserKey,
  isReload: typeof isReloadKey,
): void {
  const { location, navigation } = page

  let reloading = false
  navigation.addEventListener('navigate', (event) => {
    const { url, sameDocument } = event.destination
    if (sameDocument || event.downloadRequest !== null) return
    if (url.split('#')[0] === location.href.split('#')[0]) {
      reloading = true
      return
    }
    event.preventDefault()
    tell({ type: 'leave', url })
  })
  // The browser raises a question that only the process sees.
  page.addEventListener('beforeunload', (event) => {
    if (!reloading) event.preventDefault()
    reloading = false
  })

  page.open = (url) => {
    if (url) tell({ type: 'leave', url: new URL(url, location.href).href })
    return null
  }
  const followElsewhere = (event: PageEvent) => {
    const link = event.composedPath().find((item) => item.tagName === 'A' && item.href)
    if (!link || event.defaultPrevented || event.button === 2) return
    const here = ['', '_self', '_top', '_parent'].includes(link.target ?? '')
    if (here && event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey) return
    event.preventDefault()
    tell({ type: 'leave', url: String(link.href) })
  }
  page.addEventListener('click', followElsewhere)
  page.addEventListener('auxclick', followElsewhere)

  // Ctrl+U underlines rich text. Anywhere else the browser opens a window with the page's source.
  const opensSource = ({ ctrlKey, altKey, keyCode, target }: PageEvent) =>
    ctrlKey && !altKey && keyCode === 85 && !(target as { isContentEditable?: boolean }).isContentEditable
  page.addEventListener(
    'keydown',
    (event) => (isTaken(event) || isReload(event) || opensSource(event)) && event.preventDefault(),
    true,
  )
}

/** The browser's menu on a right click stays only where it edits or copies text. */
export function hideBrowserMenu(page: Page): void {
  const fields = ':read-write, textarea, input:is(:not([type]), [type="text"], [type="password"])'
  page.addEventListener('contextmenu', (event) => {
    const [target] = event.composedPath()
    const selection = page.getSelection()
    const selected = selection?.isCollapsed === false && selection.containsNode(target, true)
    if (!selected && !target?.matches?.(fields)) event.preventDefault()
  })
}
