import { isUtf8 } from 'node:buffer'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync } from 'node:fs'
import path from 'node:path'
import { type MeetingRecord, meetingTitle, storableName } from '@pelmoria/contract'
import { decodeText, readIfPresent, writeFileDurableSync } from '../../core'
import { hasLostDetail } from '../meeting-detail'
import { updateEditedMinutes } from './edited-minutes'
import { renderMeetingMarkdown } from './render-minutes'
import { MINUTES_COPY } from './texts'

/**
 * The limit for a file name. File systems allow 255 bytes; the rest is for a number and the suffix of the temporary
 * file.
 */
const MAX_NAME_BYTES = 183
const MAX_NAME_CHARS = 153

const minutesFileName = (title: string): string => {
  const safe = title.replace(/[\\/:*?"<>|\p{Cc}]/gu, '-').replace(/[. ]+$/, '')
  return storableName(`${safe || MINUTES_COPY.name}.md`, MAX_NAME_BYTES, MAX_NAME_CHARS)
}

const digestOf = (text: string): string => createHash('sha256').update(text).digest('hex')

export const minutesDigest = (record: MeetingRecord): string => digestOf(renderMeetingMarkdown(record))

/**
 * Writes the minutes at the end of processing, and returns their path. Avoids the paths of all other minutes (`taken`),
 * even if such a file is missing: it may only have been moved away.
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

/** Updates written minutes. A file that the person has deleted, renamed or moved is not created again. */
export const rewriteMinutes = (before: MeetingRecord, after: MeetingRecord): MeetingRecord => {
  const next = nextMinutes(before, after)
  if (!next || !after.minutesPath) return after
  write(after.minutesPath, next.text)
  return next.isEdited ? after : { ...after, minutesDigest: digestOf(next.text) }
}

/**
 * Returns the minutes with the person's edits. If the file is gone (`fileGone`), they are generated again and may
 * contain what the person had deleted.
 */
export const readMinutes = async (record: MeetingRecord): Promise<{ markdown: string; fileGone?: true }> => {
  const found = record.minutesPath ? readIfPresent(record.minutesPath) : undefined
  if (found === undefined) return { markdown: renderMeetingMarkdown(record), fileGone: true }
  // If the last changes could not be written, `inMinutes` holds what the file still shows. Add the changes.
  const next = record.inMinutes && nextMinutes({ ...record, ...record.inMinutes }, record)
  return { markdown: next?.text ?? (await decodeText(found)) }
}

/** The new text of the file; undefined when the file is up to date or must not be changed. */
const nextMinutes = (
  before: MeetingRecord,
  after: MeetingRecord,
): { text: string; isEdited: boolean } | undefined => {
  const found = after.minutesPath ? readIfPresent(after.minutesPath) : undefined
  // If the record has lost its transcript, this file is the only copy of it, so leave it unchanged.
  if (!found || hasLostDetail(after) || !isUtf8(found)) return undefined
  const written = found.toString()
  // Older records have no digest, and after a crash it may be that of the previous text. So compare the text as well.
  const rendered = renderMeetingMarkdown(after)
  const isEdited =
    digestOf(written) !== before.minutesDigest && ![renderMeetingMarkdown(before), rendered].includes(written)
  const text = isEdited ? updateEditedMinutes(written, before, after) : rendered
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
