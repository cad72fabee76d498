// Pages get these functions as source text, so they use nothing but their argument.

export interface KeyPress {
  keyCode: number
  ctrlKey: boolean
  metaKey: boolean
  altKey: boolean
  /** The event's window, which tells whether this is a Mac. */
  view?: { navigator: { platform: string } } | null
}

/**
 * Shortcuts with which the browser would open its own tabs and windows, close ours or print it. The browser checks
 * `keyCode`, which a Korean keyboard does not change. On a Mac, Control moves the text cursor instead.
 */
export function isBrowserKey({ keyCode, ctrlKey, metaKey, altKey, view }: KeyPress): boolean {
  const held = metaKey || (ctrlKey && !view?.navigator.platform.startsWith('Mac'))
  return held && !altKey && ['N', 'T', 'W', 'P', 'J'].includes(String.fromCharCode(keyCode))
}

/** Shortcuts that would reload the page and lose its unsent drafts. */
export function isReloadKey({ keyCode, ctrlKey, metaKey, altKey, view }: KeyPress): boolean {
  const held = metaKey || (ctrlKey && !view?.navigator.platform.startsWith('Mac'))
  const [f5, refreshKey] = [116, 168]
  return (
    !altKey && (keyCode === f5 || keyCode === refreshKey || (held && String.fromCharCode(keyCode) === 'R'))
  )
}
