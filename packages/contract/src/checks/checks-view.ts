export type CheckRunStatus = 'running' | 'done' | 'failed' | 'skipped' | 'interrupted'

export interface LastCheckRun {
  at: number
  status: CheckRunStatus
  error: string | null
}

/** The newest line that a project's scripts logged for one of their jobs. */
export interface LastOutcome {
  ok: boolean
  at: number
  detail: string
}

/** What automations and the steps declared by projects have beyond a built-in check. */
export interface CheckAutomation {
  prompt: string
  /** The id of the declared event that it follows. */
  after?: string
  /** The project's own scripts run it; the application only asks for a rerun. */
  declared?: { project: string; dir: string; rerun: string; about: string; last: LastOutcome | null }
}

export interface CheckRow {
  id: string
  title: string
  schedule: string
  scheduleText: string
  enabled: boolean
  briefing: boolean
  running: boolean
  nextAt: number | null
  lastRun: LastCheckRun | null
  automation?: CheckAutomation
}

/** A job of a project whose end an automation may follow. */
export interface DeclaredEventRow {
  id: string
  title: string
  /** The project's name. */
  project: string
  last: LastOutcome | null
}

export interface ChecksView {
  checks: CheckRow[]
  /** HH:mm in local time. */
  briefingAt: string
  events: DeclaredEventRow[]
}

/** The tool of a check's approval card is this and the check's id. */
export const CHECK_TOOL_PREFIX = 'check:'
