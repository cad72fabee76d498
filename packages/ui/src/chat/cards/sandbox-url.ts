/** Where the page for cards is. In the desktop's window it must not belong to the application's own pages. */
export const sandboxUrl = ({ protocol, href }: Pick<Location, 'protocol' | 'href'>): string => {
  if (protocol === 'isolated-app:') return 'https://sandbox.pelmoria.internal/ui-sandbox.html'
  return protocol === 'file:' ? new URL('ui-sandbox.html', href).href : '/ui-sandbox.html'
}
