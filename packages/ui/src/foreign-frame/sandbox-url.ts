/** The HTML pages in which foreign content runs. */
export type SandboxPage = 'ui-sandbox' | 'mod-sandbox' | 'app-sandbox' | 'design-sandbox' | 'site-sandbox'

/**
 * The URL of a sandbox page. In the desktop's window its origin must differ from that of the application's own pages.
 */
export const sandboxUrl = (page: SandboxPage, { protocol, href } = location): string => {
  if (protocol === 'isolated-app:') return `https://sandbox.pelmoria.internal/${page}.html`
  return protocol === 'file:' ? new URL(`${page}.html`, href).href : `/${page}.html`
}
