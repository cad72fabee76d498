/** An address that the person's own browser may be asked to open. */
export function isWebAddress(url: string): boolean {
  return /^https?:\/\/[^/\\]/i.test(url)
}

interface KeyPress {
  keyCode: number
  ctrlKey: boolean
  metaKey: boolean
  altKey: boolean
}

/**
 * Keys with which the browser would open tabs and windows of its own, close ours or print it. The browser goes by
 * the key's code, which a Korean keyboard does not change. Goes into the page as text: nothing outside is there.
 */
export function isBrowserKey({ keyCode, ctrlKey, metaKey, altKey }: KeyPress): boolean {
  return (ctrlKey || metaKey) && !altKey && ['N', 'T', 'W', 'P'].includes(String.fromCharCode(keyCode))
}
