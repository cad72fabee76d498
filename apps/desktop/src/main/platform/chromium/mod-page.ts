/** The page in which mods run. They get data that must not leave the PC. */
export const MOD_PAGE = '/mod-sandbox.html'

/**
 * Forbids every connection of that page. A content policy stops a request, but the browser still looks up and connects
 * to the host of a refused move or of a "preconnect" link, and a host name can carry data.
 */
export const MOD_PAGE_HEADERS = { 'connection-allowlist': '()' }
