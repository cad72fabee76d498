/** Set when the pages are built; see vite.config.ts. */
declare const PELMORIA_DOWNLOAD_PAGE: string

/** Where releases are offered. Empty in a development build, which never sends anyone there. */
export const DOWNLOAD_PAGE = typeof PELMORIA_DOWNLOAD_PAGE === 'string' ? PELMORIA_DOWNLOAD_PAGE : ''
