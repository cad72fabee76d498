import { isUtf8 } from 'node:buffer'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync } from 'node:fs'
import path from 'node:path'
import { type MeetingRecord, meetingTitle, storableName } from '@pelmoria/contract'
import { readIfPresent, writeFileDurableSync } from '../../core'
import { hasLostDetail } from '../meeting-detail'
import { changeEdited } from './edited-minutes'
import { renderMeetingMarkdown } from './render-minutes'
import { MINUTES_COPY } from './texts'

/** File systems allow 255 bytes, and a number and the durable write's suffix must fit too. */
const MAX_NAME_BYTES = 183
const MAX_NAME_CHARS = 153

const minutesFileName = (title: string): string => {
  const safe = title.replace(/[\\/:*?"<>|\p{Cc}]/gu, '-').replace(/[. ]+$/, '')
  return storableName(`${safe || MINUTES_COPY.name}.md`, MAX_NAME_BYTES, MAX_NAME_CHARS)
}

const digestOf = (text: string): string => createHash('sha256').update(text).digest('hex')

export const minutesDigest = (record: MeetingRecord): string => digestOf(renderMeetingMarkdown(record))

/**
 * Writes the minutes at the end of processing, and answers their path. `taken` are the paths of all other minutes: one
 * whose file was moved away would otherwise be that of two meetings.
 */
export const writeMinutes = (
  minutesDir: string,
  record: MeetingRecord,
  taken: readonly (string | null)[] = [],
): string => {
  const wanted = path.join(minutesDir, minutesFileName(meetingTitle(record)))
  const file = record.minutesPath ?? freePath(wanted, taken)
  write(file, renderMeetingMarkdown(record))
  return file
}

/** Brings written minutes up to date. A file that the person has deleted, renamed or moved away is not written again. */
export const rewriteMinutes = (before: MeetingRecord, after: MeetingRecord): MeetingRecord => {
  const next = nextMinutes(before, after)
  if (!next || !after.minutesPath) return after
  write(after.minutesPath, next.text)
  return next.isEdited ? after : { ...after, minutesDigest: digestOf(next.text) }
}

/** With the person's own edits; `fileGone` when the text is only rendered, and may hold what they have deleted. */
export const readMinutes = (record: MeetingRecord): { markdown: string; fileGone?: true } => {
  const found = record.minutesPath ? readIfPresent(record.minutesPath)?.toString() : undefined
  if (found === undefined) return { markdown: renderMeetingMarkdown(record), fileGone: true }
  const next = record.inMinutes && nextMinutes({ ...record, ...record.inMinutes }, record)
  return { markdown: next?.text ?? found }
}

/** Nothing where the file is right, or not to be touched. */
const nextMinutes = (
  before: MeetingRecord,
  after: MeetingRecord,
): { text: string; isEdited: boolean } | undefined => {
  const found = after.minutesPath ? readIfPresent(after.minutesPath) : undefined
  // Without the record's detail, this file is the only copy of what was said.
  if (!found || hasLostDetail(after) || !isUtf8(found)) return undefined
  const written = found.toString()
  // Older records have no digest, and after a kill it may be that of the text before.
  const rendered = renderMeetingMarkdown(after)
  const isEdited =
    digestOf(written) !== before.minutesDigest && ![renderMeetingMarkdown(before), rendered].includes(written)
  const text = isEdited ? changeEdited(written, before, after) : rendered
  return text === written ? undefined : { text, isEdited }
}

const write = (file: string, content: string): void => {
  mkdirSync(path.dirname(file), { recursive: true })
  writeFileDurableSync(file, content)
}

const freePath = (wanted: string, taken: readonly (string | null)[]): string => {
  let file = wanted
  for (let n = 2; existsSync(file) || taken.includes(file); n++)
    file = `${wanted.replace(/\.md$/, '')} (${n}).md`
  return file
}
