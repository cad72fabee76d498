/** All windows of an app have the same kind of frame, so floating windows have an app of their own. */
export type AppKind = 'framed' | 'frameless'

/** The host names from which the apps are installed. They never change, unlike the port that they lead to. */
export const PAGE_HOSTS: Record<AppKind, string> = {
  framed: 'ui.pelmoria.localhost',
  frameless: 'small.pelmoria.localhost',
}
