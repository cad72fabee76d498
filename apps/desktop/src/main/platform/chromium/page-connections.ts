/** The page in which mods run. They get data that must not leave the PC. */
export const MOD_PAGE = '/mod-sandbox.html'

const ALLOWLISTS = new Map([
  // None at all. A content policy stops a request, but the browser still looks up and connects to the host of a refused
  // move or of a "preconnect" link, and a host name can carry data.
  [MOD_PAGE, '()'],
  // A design's content policy chooses among the https addresses, but has no say in peer connections.
  ['/design-sandbox.html', '("https://*:*/*"); redirects=allow; webrtc=block'],
])

/** The header that limits where a sandbox page, and every frame that it makes, may connect. */
export const connectionHeaders = (pathname: string): Record<string, string> => {
  const allowlist = ALLOWLISTS.get(pathname)
  return allowlist ? { 'connection-allowlist': allowlist } : {}
}
