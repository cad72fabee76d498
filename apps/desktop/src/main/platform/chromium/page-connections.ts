/** The page that runs mods. They get data that must not leave the PC. */
export const MOD_PAGE = '/mod-sandbox.html'

const ALLOWLISTS = new Map([
  // May connect to nothing. A content policy blocks requests, but the browser still resolves and contacts the host of a
  // refused navigation or of a "preconnect" link, and a host name can carry data.
  [MOD_PAGE, '()'],
  // A design's own content policy limits the https addresses further, but cannot forbid peer connections.
  ['/design-sandbox.html', '("https://*:*/*"); redirects=allow; webrtc=block'],
])

/** The header that limits where a sandbox page and its frames may connect. */
export const connectionHeaders = (pathname: string): Record<string, string> => {
  const allowlist = ALLOWLISTS.get(pathname)
  return allowlist ? { 'connection-allowlist': allowlist } : {}
}
