// Reads the log to which a project's scripts append one JSON line after each job.
import { closeSync, openSync, readSync, statSync } from 'node:fs'
import { fields, type LastOutcome, parseJson } from '@pelmoria/contract'
import { isId } from './parse-declared'
import { DECLARED_COPY } from './texts'

interface DeclaredLogLine extends LastOutcome {
  event: string
}

const LOG_TAIL_BYTES = 256 * 1024
const AHEAD_MS = 24 * 3_600_000
const VERSION = /^[0-9A-Za-z][0-9A-Za-z.+-]{0,39}$/

/**
 * Whether the time lies so far in the future that the clock must have been wrong. As the newest entry, it would hide
 * all real ones until then.
 */
export const isAhead = (at: number, now: number): boolean => at > now + AHEAD_MS

const readTail = (file: string): string => {
  const stats = statSync(file)
  if (!stats.isFile()) return '' // opening a pipe would block
  const tail = Buffer.alloc(Math.min(stats.size, LOG_TAIL_BYTES))
  const descriptor = openSync(file, 'r')
  try {
    return tail.toString('utf8', 0, readSync(descriptor, tail, 0, tail.length, stats.size - tail.length))
  } finally {
    closeSync(descriptor)
  }
}

const readLine = (json: string, now: number): DeclaredLogLine[] => {
  const { event, ok, at, exit, version } = fields(parseJson(json))
  if (!isId(event) || typeof ok !== 'boolean') return []
  if (typeof at !== 'number' || !(at > 0) || isAhead(at * 1000, now)) return []
  const detail = DECLARED_COPY.detail(
    typeof version === 'string' && VERSION.test(version) ? version : null,
    Number.isInteger(exit) ? Number(exit) : Number(!ok),
  )
  return [{ event, ok, at: at * 1000, detail }]
}

/** The valid lines at the end of the log. Empty if the log cannot be read. */
export const readLog = (file: string, now: number): DeclaredLogLine[] => {
  try {
    return readTail(file)
      .split('\n')
      .flatMap((line) => readLine(line, now))
  } catch {
    return []
  }
}

export const lastByEvent = (lines: readonly DeclaredLogLine[]): Map<string, LastOutcome> => {
  const last = new Map<string, LastOutcome>()
  for (const { event, ...outcome } of lines) {
    if (outcome.at >= (last.get(event)?.at ?? 0)) last.set(event, outcome)
  }
  return last
}
