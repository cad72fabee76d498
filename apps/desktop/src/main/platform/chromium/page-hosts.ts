/**
 * The browser gives all windows of an installed app the same kind of frame, so floating windows belong to a second app.
 */
export type AppKind = 'framed' | 'frameless'

/** The host names from which the apps are installed. They never change, unlike the port that they lead to. */
export const PAGE_HOSTS: Record<AppKind, string> = {
  framed: 'ui.pelmoria.localhost',
  frameless: 'small.pelmoria.localhost',
}
