/** Whether the address may be opened in the person's own browser. */
export function isWebAddress(url: string): boolean {
  return /^https?:\/\/[^/\\]/i.test(url)
}
