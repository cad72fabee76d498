import { formatMeetingClock, type MeetingRecord, type SpeakerRun } from '@pelmoria/contract'
import { spokenRuns } from './note-context'
import { MINUTES_COPY } from './texts'

/**
 * As the minutes hold it: "**name** 00:12", and below it what was said. That counts only when the next such pair, a note
 * or a heading follows, since the person may have written paragraphs of their own there.
 */
const SAID = /^\*\*(.+)\*\* (\d+:\d\d)[^\S\n]*\n(?:(.+)$(?=\s*(?:\*\*.+\*\* \d+:\d\d\s|> |#|(?![\s\S]))))?/gm

/** The record with what the person corrected in the conversation of the minutes. */
export const withCorrections = (record: MeetingRecord, minutes: string): MeetingRecord => {
  const said = saidOf(record, minutes)
  const runs = record.runs.map((run) => {
    const text = said.get(run)?.text
    return text && text !== run.text.trim() ? { ...run, text } : run
  })
  return { ...record, runs }
}

/** The name that the minutes give to each speaker, where it is the same throughout. */
export const namesIn = (minutes: string, record: MeetingRecord): Map<number, string> => {
  const said = saidOf(record, minutes)
  return new Map(
    record.clusters.flatMap(({ speaker }) => {
      const own = record.runs.filter((run) => run.speaker === speaker && said.has(run))
      const [name, ...others] = new Set(own.map((run) => said.get(run)?.name))
      return name && others.length === 0 ? [[speaker, name]] : []
    }),
  )
}

/** The record with these names for speakers who have none yet. */
export const withNames = (record: MeetingRecord, names: Map<number, string>): MeetingRecord => ({
  ...record,
  clusters: record.clusters.map((one) => {
    const isNamed = one.profileId || (one.label && one.label !== MINUTES_COPY.speaker(one.speaker))
    return isNamed ? one : { ...one, label: names.get(one.speaker) ?? one.label }
  }),
})

const saidOf = (record: MeetingRecord, minutes: string): Map<SpeakerRun, { name: string; text: string }> => {
  const clock = ({ start }: SpeakerRun) => formatMeetingClock(start)
  const inFile = onlyOnes(
    [...minutes.matchAll(SAID)].map(([, name = '', at = '', text = '']) => [at, { name, text: text.trim() }]),
  )
  const runs = onlyOnes(spokenRuns(record).map((run) => [clock(run), run]))
  return new Map(
    [...runs].flatMap(([at, run]) => {
      const said = inFile.get(at)
      return run && said ? [[run, said]] : []
    }),
  )
}

/** Two that begin in the same second cannot be told apart. */
const onlyOnes = <Value>(entries: [string, Value][]): Map<string, Value | undefined> => {
  const found = new Map<string, Value | undefined>()
  for (const [key, value] of entries) found.set(key, found.has(key) ? undefined : value)
  return found
}
