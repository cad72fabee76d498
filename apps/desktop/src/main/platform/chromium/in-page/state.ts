import type { Tell } from './messages'
import type { Page } from './page'

/** Tells the process when the window's focus, size or visibility changes. Gives the way to tell it at once. */
export function reportState(page: Page, tell: Tell, foreignPages: string): () => void {
  const { document } = page
  let frameWatch: ReturnType<typeof setInterval> | undefined
  const tellState = () => {
    clearInterval(frameWatch)
    const focused = document.hasFocus() && document.visibilityState === 'visible'
    // While a frame inside the page has the focus, the page is not told when the window loses it.
    if (focused && document.activeElement?.matches(foreignPages)) {
      frameWatch = setInterval(() => document.hasFocus() || tellState(), 500)
    }
    tell({ type: 'state', focused })
  }
  for (const event of ['focus', 'blur', 'resize']) page.addEventListener(event, tellState)
  document.addEventListener('visibilitychange', tellState)
  return tellState
}

/** Tells the process, once a minute at most, that the person uses the window, or a frame or a site inside it. */
export function reportUse(page: Page, tell: Tell, foreignPages: string): void {
  const { document, navigator } = page
  let toldAt = Number.NEGATIVE_INFINITY
  const used = () => {
    const now = Date.now()
    if (now - toldAt < 60_000) return
    toldAt = now
    tell({ type: 'used' })
  }
  for (const event of ['keydown', 'pointerdown', 'wheel']) page.addEventListener(event, used, true)
  // The page hears nothing of what happens in a frame, but for five seconds it counts as activated by that.
  let frameWatch: ReturnType<typeof setInterval> | undefined
  page.addEventListener('focus', () => clearInterval(frameWatch))
  page.addEventListener('blur', () => {
    clearInterval(frameWatch)
    if (!document.activeElement?.matches(foreignPages)) return
    frameWatch = setInterval(() => navigator.userActivation.isActive && used(), 4000)
  })
}

/** Gives the window its title until the page chooses another one, which the process is told. */
export function nameWindow(page: Page, tell: Tell, title: string): void {
  const { document } = page
  document.addEventListener('DOMContentLoaded', () => {
    let told = title
    // The page's scripts may have run already; the title of its file is the application's name.
    if (['', 'pelmoria'].includes(document.title)) document.title = title
    new page.MutationObserver(() => {
      if (document.title === told) return
      told = document.title
      tell({ type: 'title', title: told })
    }).observe(document.head, { subtree: true, childList: true, characterData: true })
    // A browser in another language would offer to translate the page.
    const keep = document.createElement('meta')
    Object.assign(keep, { name: 'google', content: 'notranslate' })
    document.head.append(keep)
  })
}
