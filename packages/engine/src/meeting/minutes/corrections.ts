import { formatMeetingClock, type MeetingRecord, type SpeakerRun } from '@pelmoria/contract'
import { spokenRuns } from './note-context'

/** As the minutes hold it: "**name** 00:12", and below it what was said. */
const SAID = /^\*\*.+\*\* (\d+:\d\d)[^\S\n]*\n(.+)/gm

/** The record with what the person corrected in the conversation of the minutes; the same one when that is nothing. */
export const withCorrections = (record: MeetingRecord, minutes: string): MeetingRecord => {
  const clock = ({ start }: SpeakerRun) => formatMeetingClock(start)
  const runAt = onlyOnes(spokenRuns(record).map((run) => [clock(run), run]))
  const saidAt = onlyOnes([...minutes.matchAll(SAID)].map(([, at = '', text = '']) => [at, text.trim()]))
  const runs = record.runs.map((run) => {
    const text = runAt.get(clock(run)) === run && saidAt.get(clock(run))
    return text && text !== run.text.trim() ? { ...run, text } : run
  })
  return runs.some((run, n) => run !== record.runs[n]) ? { ...record, runs } : record
}

/** Two that begin in the same second cannot be told apart. */
const onlyOnes = <Value>(entries: [string, Value][]): Map<string, Value | undefined> => {
  const found = new Map<string, Value | undefined>()
  for (const [key, value] of entries) found.set(key, found.has(key) ? undefined : value)
  return found
}
