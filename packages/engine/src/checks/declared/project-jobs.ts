import type { DeclaredEventRow, LastOutcome } from '@pelmoria/contract'
import { lastByEvent, readLog } from './declared-log'
import type { Declared, DeclaredStep } from './parse-declared'

/** What the projects declare, together with the contents of their logs. */
export interface ProjectJobs {
  events: DeclaredEventRow[]
  steps: (DeclaredStep & { last: LastOutcome | null })[]
  /** The time of each event's latest success, or 0. */
  succeededAt: Map<string, number>
}

export const NO_JOBS: ProjectJobs = { events: [], steps: [], succeededAt: new Map() }

/** Adds the last log entry of each event and step. Reads each log once. */
export const withLogs = ({ events, steps }: Declared, now: number): ProjectJobs => {
  const logs = new Map(
    [...new Set(events.map(({ log }) => log))].map((file) => {
      const lines = readLog(file, now)
      return [file, { last: lastByEvent(lines), lastOk: lastByEvent(lines.filter(({ ok }) => ok)) }]
    }),
  )
  const last = (log: string, event: string) => logs.get(log)?.last.get(event) ?? null
  return {
    events: events.map(({ id, title, project, log }) => ({ id, title, project, last: last(log, id) })),
    steps: steps.map((step) => ({ ...step, last: last(step.log, step.event) })),
    succeededAt: new Map(events.map(({ id, log }) => [id, logs.get(log)?.lastOk.get(id)?.at ?? 0])),
  }
}
