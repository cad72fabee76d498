/** Set when the pages are built; see vite.config.ts. */
declare const PELMORIA_DOWNLOAD_PAGE: string

/** The address of the page that offers releases. Empty in a development build, which never links to it. */
export const DOWNLOAD_PAGE = typeof PELMORIA_DOWNLOAD_PAGE === 'string' ? PELMORIA_DOWNLOAD_PAGE : ''
