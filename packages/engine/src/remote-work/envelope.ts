// The messages with which two computers exchange work. Each is the body of a daemon message between app mailboxes.
import { randomBytes } from 'node:crypto'
import { type Fields, fields, parseJson } from '@pelmoria/contract'
import { checkText, cleanTitle, THREAD_TEXT_MAX_BYTES } from '../coordinator'
import { cut } from '../core'
import { clean } from '../network'
import { CUT_MARK, UNTITLED } from './texts'

const PROTO = 'at-computer/1'
const STATUSES = ['done', 'failed', 'interrupted', 'refused', 'declined'] as const
const ENVELOPE_MAX_BYTES = 2 * THREAD_TEXT_MAX_BYTES
const REPORT_MAX_BYTES = 20_000
const PROJECT_NAME_MAX = 200
const NAMES_MAX = 300

export type ReportStatus = (typeof STATUSES)[number]

export interface WorkRequest {
  type: 'request'
  id: string
  project: string
  title: string
  task: string
  /** The title of the sending conversation. */
  fromTitle: string
}

export interface WorkReport {
  type: 'report'
  request: string
  status: ReportStatus
  answer: string
}

export type AtComputerEnvelope =
  | WorkRequest
  | WorkReport
  | { type: 'projects'; id: string }
  | { type: 'project-list'; request: string; names: string[] }

export const newId = (): string => `rq_${randomBytes(9).toString('base64url').replace(/[-_]/g, '0')}`

const isId = (value: unknown): value is string =>
  typeof value === 'string' && /^rq_[A-Za-z0-9]{12}$/.test(value)

/** The name on one line without invisible characters; null when it is empty or too long. */
const projectName = (value: unknown): string | null => {
  if (typeof value !== 'string') return null
  const name = clean(value.replace(/[\r\n\u2028\u2029]/g, ' '), PROJECT_NAME_MAX + 1)
  return name !== '' && name.length <= PROJECT_NAME_MAX ? name : null
}

export const encode = (envelope: AtComputerEnvelope): string => {
  if (envelope.type !== 'request') return JSON.stringify({ pelmoria: PROTO, ...envelope })
  const { type, id, project, title, task, fromTitle } = envelope
  return JSON.stringify({ pelmoria: PROTO, type, id, project, title, task, from_title: fromTitle })
}

/**
 * Whether the message is small enough to send. In JSON a control character takes six bytes, so a short text may not
 * fit.
 */
export const fits = (envelope: AtComputerEnvelope): boolean =>
  Buffer.byteLength(encode(envelope)) <= ENVELOPE_MAX_BYTES

/** The largest count up to `most` for which `passes` is true. Assumes that it is true for all smaller counts. */
const largest = (most: number, passes: (count: number) => boolean): number => {
  let [low, high] = [0, most]
  while (low < high) {
    const middle = Math.ceil((low + high) / 2)
    if (passes(middle)) low = middle
    else high = middle - 1
  }
  return low
}

/** Cuts the answer to the length that fits into a report. */
export const truncate = (report: WorkReport): string => {
  const { answer } = report
  const passes = (text: string, mark: string) =>
    Buffer.byteLength(text) <= REPORT_MAX_BYTES && fits({ ...report, answer: text + mark })
  if (passes(answer, '')) return answer
  const length = largest(REPORT_MAX_BYTES, (count) => passes(cut(answer, count), CUT_MARK))
  return cut(answer, length) + CUT_MARK
}

/** The answer to another computer that asks for this computer's projects. Contains as many names as fit. */
export const projectList = (request: string, projects: string[]): AtComputerEnvelope => {
  const names = [...new Set(projects.flatMap((name) => projectName(name) ?? []))]
  const listOf = (count: number) => ({ type: 'project-list' as const, request, names: names.slice(0, count) })
  return listOf(largest(NAMES_MAX, (count) => fits(listOf(count))))
}

/** Null for anything but a complete and valid envelope. */
export const parseEnvelope = (body: unknown): AtComputerEnvelope | null => {
  if (typeof body !== 'string' || Buffer.byteLength(body) > ENVELOPE_MAX_BYTES) return null
  const wire = fields(parseJson(body.trim()))
  if (wire.pelmoria !== PROTO) return null
  switch (wire.type) {
    case 'request':
      return readRequest(wire)
    case 'report':
      return readReport(wire)
    case 'projects':
      return isId(wire.id) ? { type: 'projects', id: wire.id } : null
    case 'project-list':
      return readProjectList(wire)
    default:
      return null
  }
}

const readRequest = ({ id, project, task, from_title = '', ...wire }: Fields): WorkRequest | null => {
  const title = cleanTitle(wire.title)
  if (!isId(id) || title === '' || typeof from_title !== 'string') return null
  if (typeof project !== 'string' || project.trim() === '' || project.length > PROJECT_NAME_MAX) return null
  if (typeof task !== 'string' || checkText(task) !== null) return null
  return {
    type: 'request',
    id,
    project: project.trim(),
    title,
    task,
    fromTitle: cleanTitle(from_title) || UNTITLED,
  }
}

const readReport = ({ request, answer, ...wire }: Fields): WorkReport | null => {
  const status = STATUSES.find((known) => known === wire.status)
  return isId(request) && status && typeof answer === 'string'
    ? { type: 'report', request, status, answer }
    : null
}

const readProjectList = ({ request, names }: Fields): AtComputerEnvelope | null => {
  if (!isId(request) || !Array.isArray(names) || names.length > NAMES_MAX) return null
  const cleaned = names.map(projectName)
  return cleaned.every((name) => name !== null)
    ? { type: 'project-list', request, names: [...new Set(cleaned)] }
    : null
}
