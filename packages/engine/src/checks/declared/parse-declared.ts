// Parses the file in which a project declares the jobs of its scripts. Anyone who can commit to the project can write
// it.
import path from 'node:path'
import { type Fields, fields, parseJson, records } from '@pelmoria/contract'
import { oneLine, sha256 } from '../../core'
import type { CheckProject } from '../check-definition'

/** A job that the project declares. The person's automations can run after it. */
interface DeclaredEvent {
  id: string
  title: string
  project: string
  dir: string
  /** The file to which the scripts append a line after each job. */
  log: string
}

/** A step that the project's own scripts run after one of its jobs. */
export interface DeclaredStep extends DeclaredEvent {
  checkId: string
  about: string
  after: string
  /** The event under which the step logs its own result. */
  event: string
  rerun: string
  /** The default branch; null if the file was read from the folder. */
  ref: string | null
  /** The project folder's path in its repository, with a slash at the end. Empty for the root. */
  sub: string
}

export interface Declared {
  events: DeclaredEvent[]
  steps: DeclaredStep[]
}

/** The place from which the file was read. */
interface DeclaredSource extends Pick<DeclaredStep, 'ref' | 'sub'> {
  project: CheckProject
  home: string
  /**
   * Whether the relative path is a regular file of the project: on the branch `ref`, or in the folder if that is null.
   */
  hasFile(file: string): boolean
}

export const NOTHING_DECLARED: Declared = { events: [], steps: [] }

const ID = /^[a-z0-9][a-z0-9._-]{0,63}$/
const WORD = /^[A-Za-z0-9][A-Za-z0-9._=-]{0,63}$/
const PATH_MAX = 200

export const isId = (value: unknown): value is string => typeof value === 'string' && ID.test(value)

/** Whether the path has only simple names, without "." and "..". */
export const isPlainPath = (file: string): boolean =>
  file.split('/').every((part) => /^[A-Za-z0-9._-]+$/.test(part) && part !== '.' && part !== '..')

/** The text in one line; null if it is empty or too long. */
const line = (value: unknown, max: number): string | null => {
  if (typeof value !== 'string') return null
  const text = oneLine(value.replace(/[\p{Cc}\p{Cf}\p{Zl}\p{Zp}]/gu, ' ')).trim()
  return text !== '' && text.length <= max ? text : null
}

const logPath = (value: unknown, { project, home }: DeclaredSource): string | null => {
  if (typeof value !== 'string' || value.length > PATH_MAX) return null
  const [root, file] = value.startsWith('~/') ? [home, value.slice(2)] : [project.dir, value]
  return isPlainPath(file) ? path.resolve(root, file) : null
}

/** Accepts a script of the project with simple arguments, which mean the same to every shell. */
const safeRerun = (value: unknown, { hasFile }: DeclaredSource): string | null => {
  if (typeof value !== 'string' || value.length > PATH_MAX) return null
  const [script = '', ...words] = value.split(' ')
  const isScript = script.includes('/') && !script.startsWith('-') && isPlainPath(script)
  return isScript && words.every((word) => WORD.test(word)) && hasFile(script) ? value : null
}

/** A short hash of the folder, for the ids of its checks. */
const shortHash = (dir: string) => sha256(path.resolve(dir)).slice(0, 10)

/** The valid entries of a list. If several have the same id, the first. */
const uniqueEntries = <Entry extends { id: string }>(
  list: unknown,
  read: (entry: Fields) => Entry | null,
): Entry[] => {
  const byId = new Map<string, Entry>()
  for (const entry of records(list).map(read)) if (entry && !byId.has(entry.id)) byId.set(entry.id, entry)
  return [...byId.values()]
}

export const parseDeclared = (json: string, source: DeclaredSource): Declared => {
  const file = fields(parseJson(json))
  const log = logPath(file.log, source)
  if (!log) return NOTHING_DECLARED
  const { project, ref, sub } = source

  const readEvent = ({ id, title }: Fields): DeclaredEvent | null => {
    const text = line(title, 60)
    return isId(id) && text ? { id, title: text, project: project.name, dir: project.dir, log } : null
  }
  const events = uniqueEntries(file.events, readEvent)
  const isEvent = (value: unknown): value is string => events.some(({ id }) => id === value)

  const steps = uniqueEntries(file.automations, (entry): DeclaredStep | null => {
    const { after, event } = entry
    const named = readEvent(entry)
    const about = line(entry.about, 400)
    if (!named || !about || !isEvent(after) || !isEvent(event)) return null
    const rerun = safeRerun(entry.rerun, source)
    const checkId = `project-${shortHash(project.dir)}-${named.id}`
    return rerun ? { ...named, checkId, about, after, event, rerun, ref, sub } : null
  })
  return { events, steps }
}
