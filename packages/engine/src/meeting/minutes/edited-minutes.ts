import { formatMeetingClock, type MeetingNote, type MeetingRecord } from '@pelmoria/contract'
import { labelResolver, sortedNotes } from './note-context'
import { noteBlock, noteEntry, speakersLine } from './render-minutes'

/** "**name** 00:12", above what was said. */
const SAID = /^(\*\*)(.+)(\*\* (\d+:\d\d))$/
/** "  - 00:12 **name** words", below a note. */
const QUOTED = /^( {2}- (\d+:\d\d) \*\*)(.+?)(\*\* )/

/**
 * Brings a change of the record into minutes that the person has edited. Only this is touched: a removed note goes and a
 * speaker gets the new name, both where they stand as they were written, and a new note is appended.
 */
export const changeEdited = (text: string, before: MeetingRecord, after: MeetingRecord): string => {
  const lineBreak = text.includes('\r\n') ? '\r\n' : '\n'
  const lines = text.split(lineBreak)
  for (const note of notesOnlyIn(before, after)) removeNote(lines, before, note)
  const renamed = lines.map(newNames(before, after))
  for (const note of notesOnlyIn(after, before)) {
    // Without what was said around it, which the person may have deleted elsewhere.
    renamed.push(...(renamed.at(-1) === '' ? [] : ['']), noteBlock(note), '')
  }
  return renamed.join(lineBreak)
}

const notesOnlyIn = (record: MeetingRecord, other: MeetingRecord): MeetingNote[] => {
  const known = new Set(other.notes?.map(({ id }) => id))
  return sortedNotes(record).filter(({ id }) => !known.has(id))
}

const removeNote = (lines: string[], record: MeetingRecord, note: MeetingNote): void => {
  const [head = '', ...quoted] = noteEntry(record, note)
  const at = lines.indexOf(head)
  if (at >= 0) {
    let end = at + 1
    while (quoted.includes(lines[end] ?? '')) end++
    lines.splice(at, end - at)
  }
  const block = lines.indexOf(noteBlock(note))
  if (block >= 0) lines.splice(block, lines[block + 1] === '' ? 2 : 1)
}

/** Gives a line with the names of `after`, where it has those of `before`. */
const newNames = (before: MeetingRecord, after: MeetingRecord): ((line: string) => string) => {
  const [oldName, newName] = [labelResolver(before), labelResolver(after)]
  const names = new Map(
    before.runs.map(({ speaker, start }, at) => [
      `${formatMeetingClock(start)} ${oldName(speaker)}`,
      // Of two speakers who were one person, one is gone, and its runs are the other's.
      newName(after.runs[at]?.speaker ?? speaker),
    ]),
  )
  const named = (clock: string, name: string) => names.get(`${clock} ${name}`) ?? name
  return (line) =>
    line === speakersLine(before)
      ? speakersLine(after)
      : line
          .replace(SAID, (_, head, name, rest, clock) => head + named(clock, name) + rest)
          .replace(QUOTED, (_, head, clock, name, rest) => head + named(clock, name) + rest)
}
