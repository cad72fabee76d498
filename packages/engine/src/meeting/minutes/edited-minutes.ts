import { formatMeetingClock, type MeetingNote, type MeetingRecord } from '@pelmoria/contract'
import { labelResolver, sortedNotes } from './note-context'
import { noteBlock, noteEntry, speakersLine } from './render-minutes'

/** A speaker's line above a paragraph: "**name** 00:12". */
const SPEAKER_LINE = /^(\*\*)(.+)(\*\* (\d+:\d\d))$/
/** A quote below a note: "  - 00:12 **name** words". */
const QUOTE_LINE = /^( {2}- (\d+:\d\d) \*\*)(.+?)(\*\* )/

/**
 * Applies a change of the record to minutes that the person has edited. Removes deleted notes and renames speakers
 * where their lines are still as generated, and appends new notes. Everything else stays.
 */
export const updateEditedMinutes = (text: string, before: MeetingRecord, after: MeetingRecord): string => {
  const lineBreak = text.includes('\r\n') ? '\r\n' : '\n'
  const lines = text.split(lineBreak)
  for (const note of notesOnlyIn(before, after)) removeNote(lines, before, note)
  const renamed = lines.map(speakerRenamer(before, after))
  for (const note of notesOnlyIn(after, before)) {
    // Append the note without quotes from the transcript: the person may have deleted that part of it.
    renamed.push(...(renamed.at(-1) === '' ? [] : ['']), noteBlock(note), '')
  }
  return renamed.join(lineBreak)
}

const notesOnlyIn = (record: MeetingRecord, other: MeetingRecord): MeetingNote[] => {
  const known = new Set(other.notes?.map(({ id }) => id))
  return sortedNotes(record).filter(({ id }) => !known.has(id))
}

/** Removes a note from the list of notes and from the transcript. */
const removeNote = (lines: string[], record: MeetingRecord, note: MeetingNote): void => {
  const [head = '', ...quoted] = noteEntry(record, note)
  const entry = lines.indexOf(head)
  if (entry >= 0) {
    let end = entry + 1
    while (quoted.includes(lines[end] ?? '')) end++
    lines.splice(entry, end - entry)
  }
  const block = lines.indexOf(noteBlock(note))
  if (block >= 0) lines.splice(block, lines[block + 1] === '' ? 2 : 1)
}

/** Returns a function that replaces speaker names of `before` in a line by those of `after`. */
const speakerRenamer = (before: MeetingRecord, after: MeetingRecord): ((line: string) => string) => {
  const [oldName, newName] = [labelResolver(before), labelResolver(after)]
  const newNames = new Map(
    before.runs.map(({ speaker, start }, at) => [
      `${formatMeetingClock(start)} ${oldName(speaker)}`,
      // When two speakers were merged, the runs of one now belong to the other.
      newName(after.runs[at]?.speaker ?? speaker),
    ]),
  )
  const renamed = (clock: string, name: string) => newNames.get(`${clock} ${name}`) ?? name
  return (line) =>
    line === speakersLine(before)
      ? speakersLine(after)
      : line
          .replace(SPEAKER_LINE, (_, head, name, rest, clock) => head + renamed(clock, name) + rest)
          .replace(QUOTE_LINE, (_, head, clock, name, rest) => head + renamed(clock, name) + rest)
}
