// These functions are also sent to a page as text, so they use nothing but their argument.

export interface KeyPress {
  keyCode: number
  ctrlKey: boolean
  metaKey: boolean
  altKey: boolean
  /** The window of a real event. */
  view?: { navigator: { platform: string } } | null
}

/**
 * Keys with which the browser would open tabs and windows of its own, close ours or print it. The browser goes by
 * the key's code, which a Korean keyboard does not change. On a Mac the Control key moves the cursor instead.
 */
export function isBrowserKey({ keyCode, ctrlKey, metaKey, altKey, view }: KeyPress): boolean {
  const held = metaKey || (ctrlKey && !view?.navigator.platform.startsWith('Mac'))
  return held && !altKey && ['N', 'T', 'W', 'P', 'J'].includes(String.fromCharCode(keyCode))
}

/** Keys with which the browser would reload the page, which holds the unsent drafts. */
export function isReloadKey({ keyCode, ctrlKey, metaKey, altKey, view }: KeyPress): boolean {
  const held = metaKey || (ctrlKey && !view?.navigator.platform.startsWith('Mac'))
  const [f5, refreshKey] = [116, 168]
  return (
    !altKey && (keyCode === f5 || keyCode === refreshKey || (held && String.fromCharCode(keyCode) === 'R'))
  )
}
