import { existsSync, mkdirSync } from 'node:fs'
import path from 'node:path'
import { type MeetingRecord, meetingTitle } from '@pelmoria/contract'
import { cut, readIfPresent, writeFileDurableSync } from '../../core'
import { hasLostDetail } from '../meeting-detail'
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

/** Brings written minutes up to date. A file that the person has edited is kept beside the new one. */
export const rewriteMinutes = (before: MeetingRecord, after: MeetingRecord): void => {
  const file = after.minutesPath
  if (!file) return
  const [written, next] = [renderMeetingMarkdown(before), renderMeetingMarkdown(after)]
  const found = readIfPresent(file)
  if (found) {
    // Without the record's detail, this file is the only copy of what was said.
    if (hasLostDetail(after) || next === written) return
    if (found.toString() !== written) write(freePath(file), found)
  }
  write(file, next)
}

/** With the person's own edits, where the file exists. */
export const readMinutes = (record: MeetingRecord): string =>
  (record.minutesPath ? readIfPresent(record.minutesPath)?.toString() : undefined) ??
  renderMeetingMarkdown(record)

const write = (file: string, content: string | Buffer): void => {
  mkdirSync(path.dirname(file), { recursive: true })
  writeFileDurableSync(file, content)
}

const freePath = (wanted: string): string => {
  let file = wanted
  for (let n = 2; existsSync(file); n++) file = `${wanted.replace(/\.md$/, '')} (${n}).md`
  return file
}
