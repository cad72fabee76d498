import { isUtf8 } from 'node:buffer'
import { existsSync, mkdirSync, readdirSync } from 'node:fs'
import path from 'node:path'
import { type MeetingRecord, meetingTitle, meetingWhen } from '@pelmoria/contract'
import { cut, isWithin, readIfPresent, writeFileDurableSync } from '../../core'
import { hasLostDetail } from '../meeting-detail'
import { namesIn, withCorrections, withNames } from './corrections'
import { keepEdits } from './keep-edits'
import { renderMeetingMarkdown } from './render-minutes'
import { MINUTES_COPY } from './texts'

const MAX_NAME_CHARS = 150
/** File systems allow 255 bytes, and a number and the durable write's suffix must fit too. */
const MAX_NAME_BYTES = 180

const minutesFileName = (title: string): string => {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: no file name may hold them
  const safe = title.replace(/[\\/:*?"<>|\u0000-\u001f]/g, '-').replace(/[. ]+$/, '')
  let name = cut(safe, MAX_NAME_CHARS)
  while (Buffer.byteLength(name) > MAX_NAME_BYTES) name = cut(name, name.length - 1)
  return `${name || MINUTES_COPY.name}.md`
}

/** Writes the minutes at the end of processing, and answers their path. */
export const writeMinutes = (minutesDir: string, record: MeetingRecord): string => {
  const file = record.minutesPath ?? freePath(path.join(minutesDir, minutesFileName(meetingTitle(record))))
  write(file, renderMeetingMarkdown(record))
  return file
}

/**
 * Brings written minutes up to date. What the person has edited in them stays, and what they corrected in the
 * conversation comes back in the record, since the notes quote it. For untouched minutes that is `after` itself.
 */
export const rewriteMinutes = (before: MeetingRecord, after: MeetingRecord): MeetingRecord => {
  const next = nextMinutes(before, after)
  if (next && after.minutesPath) write(after.minutesPath, next.text)
  return next?.record ?? after
}

/** Nothing where the file is right, or not to be touched. */
const nextMinutes = (
  before: MeetingRecord,
  after: MeetingRecord,
): { text: string; record: MeetingRecord } | undefined => {
  const file = after.minutesPath
  if (!file) return undefined
  const [written, next] = [renderMeetingMarkdown(before), renderMeetingMarkdown(after)]
  const found = readIfPresent(file)
  // Without the record's detail, this file is the only copy of what was said.
  if (found && (hasLostDetail(after) || next === written || !isUtf8(found))) return undefined
  const edited = found?.toString() ?? written
  if (edited === written) return { text: next, record: after }
  const { learn, known, text } = learnFrom(edited, before)
  const record = learn(after)
  return { text: keepEdits(known, text, renderMeetingMarkdown(record)), record }
}

/** With the person's own edits, where the file exists. */
export const readMinutes = (record: MeetingRecord): string => {
  const found = record.minutesPath ? readIfPresent(record.minutesPath)?.toString() : undefined
  if (found === undefined) return renderMeetingMarkdown(record)
  const next = record.inMinutes && nextMinutes({ ...record, ...record.inMinutes }, record)
  if (next) return next.text
  return record.notes?.length ? learnFrom(found, record).text : found
}

/** Takes over what the person corrected in the conversation of the minutes. */
const learnFrom = (edited: string, record: MeetingRecord) => {
  const names = namesIn(edited, record)
  const learn = (one: MeetingRecord) => withCorrections(withNames(one, names), edited)
  const known = renderMeetingMarkdown(learn(record))
  return {
    learn,
    /** What the record renders to now. */
    known,
    /** The edited minutes, in which the notes quote the corrected words. */
    text: keepEdits(renderMeetingMarkdown(withNames(record, names)), edited, known),
  }
}

/**
 * Where the minutes lie now, when the person has renamed their file or sorted it into a folder. Minutes that stayed on
 * another PC are written anew.
 */
export const movedMinutes = (
  record: MeetingRecord,
  minutesDir: string,
  /** The files of all meetings. */
  taken: (string | null)[],
): string | undefined => {
  const { minutesPath } = record
  if (!minutesPath || existsSync(minutesPath)) return undefined
  const when = MINUTES_COPY.when(meetingWhen(record))
  const files = existsSync(minutesDir)
    ? readdirSync(minutesDir, { recursive: true, withFileTypes: true })
    : []
  const found = files
    .filter((entry) => entry.isFile() && /\.md$/i.test(entry.name))
    .map(({ parentPath, name }) => path.join(parentPath, name))
    .find((file) => !taken.includes(file) && readIfPresent(file)?.includes(when))
  const deleted =
    isWithin(minutesDir, minutesPath) ||
    (path.isAbsolute(minutesPath) && existsSync(path.dirname(minutesPath)))
  if (found || deleted || hasLostDetail(record)) return found
  try {
    return writeMinutes(minutesDir, { ...record, minutesPath: null })
  } catch {
    return undefined // They are shown without a file too.
  }
}

const write = (file: string, content: string): void => {
  mkdirSync(path.dirname(file), { recursive: true })
  writeFileDurableSync(file, content)
}

const freePath = (wanted: string): string => {
  let file = wanted
  for (let n = 2; existsSync(file); n++) file = `${wanted.replace(/\.md$/, '')} (${n}).md`
  return file
}
