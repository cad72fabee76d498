import type { isBrowserKey, isReloadKey } from '@pelmoria/contract'
import type { Tell } from './messages'
import type { Page, PageEvent } from './page'

/**
 * Keeps the page at its address. Any other address is reported to the process, which may open it elsewhere. The process
 * also decides whether the window may close.
 */
export function preventNavigation(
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
  // Makes the browser ask before it closes the window. The person does not see this question; the process answers it.
  page.addEventListener('beforeunload', (event) => {
    if (!reloading) event.preventDefault()
    reloading = false
  })

  page.open = (url) => {
    if (url) tell({ type: 'leave', url: new URL(url, location.href).href })
    return null
  }
  const openElsewhere = (event: PageEvent) => {
    const link = event.composedPath().find((item) => item.tagName === 'A' && item.href)
    if (!link || event.defaultPrevented || event.button === 2) return
    const here = ['', '_self', '_top', '_parent'].includes(link.target ?? '')
    if (here && event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey) return
    event.preventDefault()
    tell({ type: 'leave', url: String(link.href) })
  }
  page.addEventListener('click', openElsewhere)
  page.addEventListener('auxclick', openElsewhere)

  // In rich text Ctrl+U underlines. Elsewhere the browser would show the page's source.
  const opensSource = ({ ctrlKey, altKey, keyCode, target }: PageEvent) =>
    ctrlKey && !altKey && keyCode === 85 && !(target as { isContentEditable?: boolean }).isContentEditable
  page.addEventListener(
    'keydown',
    (event) => (isTaken(event) || isReload(event) || opensSource(event)) && event.preventDefault(),
    true,
  )
}

/** Hides the browser's context menu, except where it can edit or copy text. */
export function hideBrowserMenu(page: Page): void {
  const fields = ':read-write, textarea, input:is(:not([type]), [type="text"], [type="password"])'
  page.addEventListener('contextmenu', (event) => {
    const [target] = event.composedPath()
    const selection = page.getSelection()
    const selected = selection?.isCollapsed === false && selection.containsNode(target, true)
    if (!selected && !target?.matches?.(fields)) event.preventDefault()
  })
}
