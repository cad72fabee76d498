import type { Tell } from './messages'
import type { Page } from './page'

/**
 * Reports changes of the window's focus, size and visibility to the process. Returns a function that reports the state
 * immediately.
 */
export function reportState(page: Page, tell: Tell, foreignPages: string): () => void {
  const { document } = page
  let frameWatch: ReturnType<typeof setInterval> | undefined
  const tellState = () => {
    clearInterval(frameWatch)
    const focused = document.hasFocus() && document.visibilityState === 'visible'
    // While a frame has the focus, the page gets no event when the window loses it, so poll.
    if (focused && document.activeElement?.matches(foreignPages)) {
      frameWatch = setInterval(() => document.hasFocus() || tellState(), 500)
    }
    tell({ type: 'state', focused })
  }
  for (const event of ['focus', 'blur', 'resize']) page.addEventListener(event, tellState)
  document.addEventListener('visibilitychange', tellState)
  return tellState
}

/** Reports to the process that the person is using the window, or a frame or site inside it. At most once a minute. */
export function reportUse(page: Page, tell: Tell, foreignPages: string): void {
  const { document, navigator } = page
  let reportedAt = Number.NEGATIVE_INFINITY
  const reportUsed = () => {
    const now = Date.now()
    if (now - reportedAt < 60_000) return
    reportedAt = now
    tell({ type: 'used' })
  }
  for (const event of ['keydown', 'pointerdown', 'wheel']) page.addEventListener(event, reportUsed, true)
  // The page gets no events from inside a frame. But after an action there, the browser counts the page as activated
  // for five seconds.
  let frameWatch: ReturnType<typeof setInterval> | undefined
  page.addEventListener('focus', () => clearInterval(frameWatch))
  page.addEventListener('blur', () => {
    clearInterval(frameWatch)
    if (!document.activeElement?.matches(foreignPages)) return
    frameWatch = setInterval(() => navigator.userActivation.isActive && reportUsed(), 4000)
  })
}

/** Sets the window's title until the page sets its own. Reports each change to the main process. */
export function nameWindow(page: Page, tell: Tell, title: string): void {
  const { document } = page
  document.addEventListener('DOMContentLoaded', () => {
    let reportedTitle = title
    // The page's scripts may have set a title already. The title in its HTML file is "pelmoria".
    if (['', 'pelmoria'].includes(document.title)) document.title = title
    new page.MutationObserver(() => {
      if (document.title === reportedTitle) return
      reportedTitle = document.title
      tell({ type: 'title', title: reportedTitle })
    }).observe(document.head, { subtree: true, childList: true, characterData: true })
    // A browser in another language would offer to translate the page.
    const noTranslation = document.createElement('meta')
    Object.assign(noTranslation, { name: 'google', content: 'notranslate' })
    document.head.append(noTranslation)
  })
}
