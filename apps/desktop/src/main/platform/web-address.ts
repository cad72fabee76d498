/** An address that the person's own browser may be asked to open. */
export function isWebAddress(url: string): boolean {
  return /^https?:\/\/[^/\\]/i.test(url)
}
