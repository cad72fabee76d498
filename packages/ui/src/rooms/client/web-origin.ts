/** Set when the pages are built, from the cloud's settings. */
declare const PELMORIA_WEB_ORIGIN: string

/** Of the web app, to which invitations lead. Without one, a link still works when it is pasted into the join form. */
export const WEB_ORIGIN =
  (typeof PELMORIA_WEB_ORIGIN === 'string' && PELMORIA_WEB_ORIGIN) || 'https://pelmoria.invalid'
