import type { Tell } from './messages'
import type { KeyPress, Page, PageEvent } from './page'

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

  page.addEventListener(
    'keydown',
    (event) => (isTaken(event) || isReload(event)) && event.preventDefault(),
    true,
  )
}

/**
 * Keys with which the browser would open tabs and windows of its own, close ours or print it. The browser goes by
 * the key's code, which a Korean keyboard does not change.
 */
export function isBrowserKey({ keyCode, ctrlKey, metaKey, altKey }: KeyPress): boolean {
  return (ctrlKey || metaKey) && !altKey && ['N', 'T', 'W', 'P'].includes(String.fromCharCode(keyCode))
}

/** Keys with which the browser would reload the page, which holds the unsent drafts. */
export function isReloadKey({ keyCode, ctrlKey, metaKey, altKey }: KeyPress): boolean {
  const [f5, refreshKey] = [116, 168]
  return (
    !altKey &&
    (keyCode === f5 ||
      keyCode === refreshKey ||
      ((ctrlKey || metaKey) && String.fromCharCode(keyCode) === 'R'))
  )
}
