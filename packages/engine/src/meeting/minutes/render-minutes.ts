/*
 * Turns a meeting record into the Markdown text of its minutes, without touching any file.
 * `renderMeetingMarkdown` sorts the notes once and uses them twice: as a list with the words
 * spoken around each, and as paragraphs between the passages of the conversation. Speaker names
 * come from `labelResolver` throughout, so the header, the quotes and the passages agree.
 */
import {
  formatMeetingClock,
  type MeetingNote,
  type MeetingRecord,
  meetingTitle,
  meetingWhen,
  minutesOf,
} from '@pelmoria/contract'
import { labelResolver, noteContext, sortedNotes, spokenRuns } from './note-context'
import { MINUTES_COPY } from './texts'

export const renderMeetingMarkdown = (record: MeetingRecord): string => {
  const notes = sortedNotes(record)
  const noteList = notes.flatMap((note) => noteEntry(record, note)).join('\n')
  // Header lines that don't apply evaluate to false and are filtered out before joining, so they
  // leave no empty paragraph. The two section headings appear only when there are notes.
  const blocks = [
    `# ${meetingTitle(record)}`,
    MINUTES_COPY.when(meetingWhen(record)),
    record.clusters.length > 0 && speakersLine(record),
    record.captureGaps > 0 && MINUTES_COPY.gaps(record.captureGaps),
    record.isCut && MINUTES_COPY.cut,
    MINUTES_COPY.transcribedHere,
    MINUTES_COPY.origin,
    ...(notes.length > 0 ? [MINUTES_COPY.notes, noteList, MINUTES_COPY.conversation] : []),
    ...transcriptLines(record, notes),
  ]
  return `${blocks.filter(Boolean).join('\n\n')}\n`
}

/**
 * A note must stay on one line, or its rest would fall out of the list item or the quote.
 */
const noteLine = ({ text }: MeetingNote): string => text.trim().replace(/\s*[\r\n]\s*/g, ' / ')

export const speakersLine = (record: MeetingRecord): string => {
  const nameOf = labelResolver(record)
  // Keyed by name, so clusters that resolve to the same name share one entry. Seconds are summed
  // before the conversion to minutes: 50 + 50 gives 2 minutes in the tests.
  const totals = new Map<string, number>()
  for (const { speaker, seconds } of record.clusters) {
    totals.set(nameOf(speaker), (totals.get(nameOf(speaker)) ?? 0) + seconds)
  }
  return MINUTES_COPY.speakers(
    [...totals].map(([name, seconds]) => MINUTES_COPY.spoke(name, minutesOf(seconds))),
  )
}

/** A note's line in the list of notes, followed by what was said around it. */
export const noteEntry = (record: MeetingRecord, note: MeetingNote): string[] => [
  `- **${formatMeetingClock(note.at)}** ${noteLine(note)}`,
  ...noteContext(record, note.at).map(
    ({ start, speaker, text }) => `  - ${formatMeetingClock(start)} **${speaker}** ${text}`,
  ),
]

/** A note as a paragraph of the transcript. */
export const noteBlock = (note: MeetingNote): string =>
  MINUTES_COPY.note(formatMeetingClock(note.at), noteLine(note))

/** Each note comes before the first passage that starts after it. */
const transcriptLines = (record: MeetingRecord, notes: MeetingNote[]): string[] => {
  const nameOf = labelResolver(record)
  const remainingNotes = [...notes]
  // Relies on `notes` being sorted by time: the number of earlier notes is then also the length of
  // the prefix to cut off. Splicing removes them, so each note is placed once.
  const takeNotesBefore = (time: number): string[] =>
    remainingNotes.splice(0, remainingNotes.filter(({ at }) => at < time).length).map(noteBlock)
  const said = spokenRuns(record).flatMap(({ speaker, start, text }) => [
    ...takeNotesBefore(start),
    `**${nameOf(speaker)}** ${formatMeetingClock(start)}\n${text.trim()}`,
  ])
  // Infinity flushes the notes after the last passage, or all of them when nothing was said.
  return [...(said.length > 0 ? said : [MINUTES_COPY.noSpeech]), ...takeNotesBefore(Number.POSITIVE_INFINITY)]
}
