import type { EndedTurnStatus } from '../sessions'

export const MOD_PLACES = ['tab', 'band', 'chip', 'toast', 'command'] as const
export type ModPlace = (typeof MOD_PLACES)[number]

export const MOD_DATA = [
  'conversation',
  'turns',
  'files',
  'checks',
  'git',
  'usage',
  'clock',
  'project-file',
] as const
export type ModDataKind = (typeof MOD_DATA)[number]

export const MOD_ICONS = [
  'layers',
  'list-checks',
  'file-text',
  'folder',
  'frame',
  'info',
  'palette',
  'play',
  'image',
  'globe',
] as const
export type ModIcon = (typeof MOD_ICONS)[number]

/** Project mods are shared with the team; personal mods are in the home folder of this PC. */
export type ModSource = 'project' | 'personal'

/** Typing "/name" puts the text into the composer. */
export interface ModCommand {
  name: string
  text: string
}

export interface ModInfo {
  /** `source`, a colon and `folder`. */
  id: string
  source: ModSource
  folder: string
  name: string
  description: string
  icon: ModIcon
  place?: ModPlace
  data: ModDataKind[]
  updatedAt: number
  command?: ModCommand
  /** The project file that the mod reads. */
  file?: string
  /** Hash of a project mod's content. */
  hash?: string
  state: 'on' | 'off' | 'ask' | 'invalid'
  /** The state is "ask" only because the content differs from the approved one. */
  changed?: true
  /** Why the mod is invalid. */
  reason?: string
  /** The mod's page. Only while the mod is on. */
  html?: string
  css?: string
  js?: string
}

/** The mods of one folder, for the settings. */
export interface ModGroup {
  kind: 'personal' | 'zun' | 'project'
  projectId: string | null
  label: string
  mods: ModInfo[]
}

export const CHECK_STATUS = ['pass', 'fail', 'timeout', 'skipped'] as const

/** The data that a running mod receives: only the kinds that it declares and the person approved. */
export interface ModData {
  conversation?: { title: string; working: boolean; background: number }
  turns?: {
    startedAt: number
    endedAt: number | null
    ms: number | null
    status: EndedTurnStatus | 'running'
    tools: string[]
  }[]
  files?: string[]
  checks?: {
    at: number
    results: { name: string; status: (typeof CHECK_STATUS)[number]; summary: string }[]
  } | null
  git?: {
    branch: string | null
    upstream: string | null
    ahead: number | null
    behind: number | null
    changed: number
  } | null
  usage?: { pct: number | null }
  clock?: { now: number }
  'project-file'?: { path: string; text: string } | { path: string; text: null; reason: string }
}
