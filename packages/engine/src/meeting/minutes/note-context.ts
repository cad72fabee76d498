import type { MeetingNote, MeetingRecord, NoteContextLine, SpeakerRun } from '@pelmoria/contract'
import { oneLine } from '../../core'
import { MINUTES_COPY } from './texts'

const CONTEXT_BEFORE_SEC = 20
const CONTEXT_AFTER_SEC = 5
const CONTEXT_RUNS = 3
const CONTEXT_CHARS = 200

const isSpoken = ({ text }: SpeakerRun): boolean => /\S/.test(text)

export const spokenRuns = ({ runs }: MeetingRecord): SpeakerRun[] => runs.filter(isSpoken)

export const sortedNotes = ({ notes = [] }: MeetingRecord): MeetingNote[] =>
  [...notes].sort((a, b) => a.at - b.at || a.createdAt - b.createdAt)

/** Returns a function for a speaker's name. Speakers with the same voice profile all get the name of the first. */
export const labelResolver =
  ({ clusters }: MeetingRecord) =>
  (speaker: number): string => {
    const own = clusters.find((one) => one.speaker === speaker)
    const first = own?.profileId ? clusters.find((one) => one.profileId === own.profileId) : own
    return first?.label || MINUTES_COPY.speaker(first?.speaker ?? speaker)
  }

/** Returns the few transcript lines nearest to a moment. If none is near, returns the last line before it. */
export const noteContext = (record: MeetingRecord, at: number): NoteContextLine[] => {
  const { runs } = record
  const nameOf = labelResolver(record)
  // Compare times first, which is cheap: this runs for each note of every listed meeting, and a long meeting has a
  // thousand runs.
  const near = runs.filter(
    (run) => run.end >= at - CONTEXT_BEFORE_SEC && run.start <= at + CONTEXT_AFTER_SEC && isSpoken(run),
  )
  const distance = ({ start, end }: SpeakerRun): number => Math.max(0, start - at, at - end)
  return (
    near.length > 0
      ? near
      : spokenRuns(record)
          .filter(({ start }) => start <= at)
          .slice(-1)
  )
    .sort((a, b) => distance(a) - distance(b))
    .slice(0, CONTEXT_RUNS)
    .sort((a, b) => a.start - b.start)
    .map(({ speaker, start, text }) => ({ speaker: nameOf(speaker), start, text: excerpt(text) }))
}

const excerpt = (text: string): string => {
  const characters = [...oneLine(text.trim())]
  return characters.slice(0, CONTEXT_CHARS).join('') + (characters.length > CONTEXT_CHARS ? '…' : '')
}
