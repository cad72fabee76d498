const THIS_PC = ['localhost', '127.0.0.1', '[::1]']

/** Returns the address if it uses HTTPS or is on this PC, so that nobody can read or change the data on its way. */
export const safeWebAddress = (address: unknown): URL | undefined => {
  if (typeof address !== 'string' || !URL.canParse(address)) return undefined
  const url = new URL(address)
  const safe = url.protocol === 'https:' || (url.protocol === 'http:' && THIS_PC.includes(url.hostname))
  return safe ? url : undefined
}
