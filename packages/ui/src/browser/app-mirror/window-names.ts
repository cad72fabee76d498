import type { MirrorWindow } from '@pelmoria/contract'

export const shortName = ({ app, title }: MirrorWindow) => title || app

export const fullName = ({ app, title }: MirrorWindow) => (title && title !== app ? `${app} — ${title}` : app)
