const PRIVATE = /(^|\.)(localhost|local|internal)$/

/** A finished clip's address, or null when it could lead into this PC or its network. */
export const safeDownloadUrl = (raw: string): URL | null => {
  const url = URL.parse(raw)
  if (url?.protocol !== 'https:' || url.username || url.password) return null
  // "localhost." names the same host. The URL parser has already turned every form of an IPv4 address into four
  // numbers.
  const host = url.hostname.replace(/\.+$/, '')
  const isAddress = /^\d+\.\d+\.\d+\.\d+$/.test(host) || /[[:]/.test(host)
  return host.includes('.') && !isAddress && !PRIVATE.test(host) ? url : null
}
