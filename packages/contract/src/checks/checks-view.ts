export type CheckRunStatus = 'running' | 'done' | 'failed' | 'skipped' | 'interrupted'

export interface LastCheckRun {
  at: number
  status: CheckRunStatus
  error: string | null
}

/** The latest result that a project's scripts logged for a job. */
export interface LastOutcome {
  ok: boolean
  at: number
  detail: string
}

/** Additional fields of automations and of steps that projects declare. Built-in checks have none. */
export interface CheckAutomation {
  prompt: string
  /** The id of the declared event that starts the automation. */
  after?: string
  /** Set for a step that the project's own scripts run. The application can only ask them for a rerun. */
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

/** A job that a project declares. An automation can run whenever the job succeeds. */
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

/** The `tool` of a check's approval card is this prefix and the check's id. */
export const CHECK_TOOL_PREFIX = 'check:'
