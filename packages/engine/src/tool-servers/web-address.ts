const THIS_PC = ['localhost', '127.0.0.1', '[::1]']

/** The address when it is one on the web that nobody on the way can read or change, or one on this computer. */
export const webAddress = (address: unknown): URL | undefined => {
  if (typeof address !== 'string' || !URL.canParse(address)) return undefined
  const url = new URL(address)
  const safe = url.protocol === 'https:' || (url.protocol === 'http:' && THIS_PC.includes(url.hostname))
  return safe ? url : undefined
}
