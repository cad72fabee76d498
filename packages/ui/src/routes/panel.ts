import { isRecord } from '@pelmoria/contract'

/** A further conversation beside the main one. `project` is the project's name. */
export type Panel =
  { kind: 'zun' } | { kind: 'session'; key: string; projectId: string; title: string; project: string }

const MAX_PANELS = 3

/** Adds a panel at the end. When there are too many, the oldest closes. The main conversation is never a panel. */
export const withPanel = (panels: readonly Panel[], panel: Panel, mainId?: string): readonly Panel[] =>
  panelId(panel) === mainId ? panels : [...withoutPanel(panels, panelId(panel)), panel].slice(-MAX_PANELS)

/** Returns the same array when no panel has the id. */
export const withoutPanel = (panels: readonly Panel[], id?: string): readonly Panel[] =>
  panels.some((panel) => panelId(panel) === id) ? panels.filter((panel) => panelId(panel) !== id) : panels

export const panelId = (panel: Panel) => (panel.kind === 'zun' ? 'zun' : panel.key)

export const readPanel = (value: unknown): Panel | undefined => {
  if (!isRecord(value)) return undefined
  const { kind, key, projectId, title, project } = value
  if (kind === 'zun') return { kind }
  if (kind !== 'session' || typeof key !== 'string' || typeof projectId !== 'string') return undefined
  return { kind, key, projectId, title: String(title ?? ''), project: String(project ?? '') }
}
