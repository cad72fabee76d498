/** Set when the pages are built, from the cloud's settings. */
declare const PELMORIA_WEB_ORIGIN: string

/** The web app that invitation links open. Without one, a link can still be pasted into the join form. */
export const WEB_ORIGIN =
  (typeof PELMORIA_WEB_ORIGIN === 'string' && PELMORIA_WEB_ORIGIN) || 'https://pelmoria.invalid'
