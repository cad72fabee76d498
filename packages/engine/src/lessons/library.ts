// The lessons that agents write in a project through the plug-in's script. The engine reads them and marks them as
// closed.

import { setImmediate as nextTurn } from 'node:timers/promises'
import { fields, type LessonEntry } from '@pelmoria/contract'
import { sha256 } from '../core'
import { namesIn, noLink, readIn, writeIn } from './project-files'

export const LIB = '.pelmoria/experience'
export const LESSONS = `${LIB}/lessons/`
const INDEX = `${LIB}/INDEX.md`
const EVOLVE_STATE = `${LIB}/evolve.json`

const LESSON_NAME = /^\d{8}-\d{6}-[0-9a-z가-힣][0-9a-z가-힣-]{0,39}\.md$/
const LESSON_MAX_BYTES = 64_000
const MAX_LESSONS = 60
/** Only a closed lesson has this line, for example "- 상태: 거절됨". */
const STATUS = /^- 상태: /m

export interface PendingLesson {
  name: string
  text: string
}

const ifOpen = (text: string | null) => (text === null || STATUS.test(text) ? null : text)

/** The text of an open lesson. Null if it is closed or cannot be read, or for an invalid name. */
const openLesson = (dir: string, name: string): string | null =>
  LESSON_NAME.test(name) ? ifOpen(readIn(dir, LESSONS + name, LESSON_MAX_BYTES)) : null

/** Oldest first. */
const lessonNames = (dir: string): string[] => namesIn(dir, LESSONS)

/** Lets other work run after each file: closed lessons are never deleted, so there may be many. */
const readLessons = async (dir: string, read: (name: string) => string | null): Promise<PendingLesson[]> => {
  const lessons: PendingLesson[] = []
  for (const name of lessonNames(dir)) {
    const text = read(name)
    if (text !== null) lessons.push({ name, text })
    await nextTurn()
  }
  return lessons
}

const openLessons = (dir: string) => readLessons(dir, (name) => openLesson(dir, name))

/** The newest open lessons, oldest first. Unlike `openLessons`, includes files with unusual names or sizes. */
export const pendingLessons = async (dir: string): Promise<PendingLesson[]> => {
  const read = (name: string) => (name.endsWith('.md') ? ifOpen(readIn(dir, LESSONS + name)) : null)
  const lessons = await readLessons(dir, read)
  return lessons.slice(-MAX_LESSONS).map(({ name, text }) => ({ name, text: text.trim() }))
}

export const openLessonCount = async (dir: string): Promise<number> => (await openLessons(dir)).length

const entryOf = ({ name, text }: PendingLesson): LessonEntry => {
  const lines = text.split('\n')
  const textAfter = (start: string) =>
    lines
      .find((line) => line.startsWith(start))
      ?.slice(start.length)
      .trim() ?? ''
  const date = textAfter('- 날짜: ')
  return {
    name,
    cue: textAfter('- cue: ') || textAfter('# '),
    lesson: textAfter('- lesson: '),
    date: /^\d{4}-\d\d-\d\d$/.test(date) ? date : name.replace(/^(\d{4})(\d\d)(\d\d).*/, '$1-$2-$3'),
  }
}

/** Newest first. */
export const listLessons = async (dir: string): Promise<LessonEntry[]> =>
  (await openLessons(dir)).reverse().map(entryOf)

/** Appends the status to each lesson that is still open, and removes these lessons from the index. */
export const closeLessons = (dir: string, names: readonly string[], status: string): void => {
  for (const name of names) {
    const text = /[/\\]/.test(name) ? null : ifOpen(readIn(dir, LESSONS + name))
    if (text !== null) writeIn(dir, LESSONS + name, `${text.replace(/[\r\n]+$/, '')}\n- 상태: ${status}\n`)
  }
  const isKept = (line: string) => !names.some((name) => line.includes(`](lessons/${name})`))
  const index = readIn(dir, INDEX)
  if (index !== null) writeIn(dir, INDEX, index.split('\n').filter(isKept).join('\n'))
}

/** Closes a lesson. Returns false if it was not open. */
export const dropLesson = (dir: string, name: unknown, status: string): boolean => {
  if (typeof name !== 'string' || openLesson(dir, name) === null) return false
  closeLessons(dir, [name], status)
  return true
}

/** Identifies a set of lessons, so that the AI is asked about each set only once. */
export const signature = (lessons: readonly PendingLesson[]): string =>
  sha256(lessons.map(({ name }) => name).join('\n'))

/** The signature of the lessons about which the AI was last asked. */
export const lastSignature = (dir: string): string | null => {
  try {
    const saved = fields(JSON.parse(readIn(dir, EVOLVE_STATE) ?? '')).signature
    return typeof saved === 'string' ? saved : null
  } catch {
    return null
  }
}

/** Stores the signature of the lessons about which the AI was asked; null lets it be asked again. */
export const saveSignature = (dir: string, value: string | null): void => {
  if (noLink(dir, EVOLVE_STATE)) writeIn(dir, EVOLVE_STATE, `${JSON.stringify({ signature: value })}\n`)
}
