// Combines the diarization's segments into runs, in which one speaker talks without a long pause, and assigns the
// transcribed words to them.
import type { DiarSegment } from '@pelmoria/contract'
import { spokenText } from '../stt/spoken-text'
import type { Word } from '../stt/whisper-wire'
import { lengthOf, roundToMs } from './seconds'

const RUN_MAX_SEC = 30
/** A longer pause begins a new run, even of the same speaker. */
const RUN_GAP_SEC = 1.5
const RUN_PAD_SEC = 0.25

interface Span {
  start: number
  end: number
}

type Group = [DiarSegment, ...DiarSegment[]]

const byStart = (a: Span, b: Span) => a.start - b.start
const lastOf = (group: Group) => group.at(-1) ?? group[0]
const spanOf = (group: Group): DiarSegment => ({ ...group[0], end: lastOf(group).end })
/** The difference of two times, rounded so that differences of stored times compare exactly. */
const secondsBetween = (from: number, to: number) => roundToMs(to - from)

/** Returns the segments in time order, with the speakers numbered by their first segment. */
export const renumberSpeakers = (segments: readonly DiarSegment[]): DiarSegment[] => {
  const sorted = [...segments].sort(byStart)
  const speakers = [...new Set(sorted.map(({ speaker }) => speaker))]
  return sorted.map((segment) => ({ ...segment, speaker: speakers.indexOf(segment.speaker) }))
}

const splitAtLargestGap = (group: Group): Group[] => {
  if (group.length === 1 || secondsBetween(group[0].start, lastOf(group).end) <= RUN_MAX_SEC) return [group]
  const gaps = group.slice(1).map(({ start }, index) => secondsBetween(group[index]?.end ?? start, start))
  const at = gaps.indexOf(Math.max(...gaps)) + 1
  return ([group.slice(0, at), group.slice(at)] as Group[]).flatMap(splitAtLargestGap)
}

const splitIntoEqualRuns = (span: DiarSegment): DiarSegment[] => {
  const count = Math.max(1, Math.ceil(secondsBetween(span.start, span.end) / RUN_MAX_SEC))
  const border = (index: number) =>
    index === count ? span.end : span.start + (lengthOf(span) * index) / count
  return Array.from({ length: count }, (_, index) => ({
    ...span,
    start: border(index),
    end: border(index + 1),
  }))
}

export const buildSpeakerRuns = (segments: readonly DiarSegment[]): DiarSegment[] => {
  const groups: Group[] = []
  for (const segment of [...segments].sort(byStart)) {
    const group = groups.at(-1)
    if (
      group?.[0].speaker === segment.speaker &&
      secondsBetween(lastOf(group).end, segment.start) <= RUN_GAP_SEC
    )
      group.push(segment)
    else groups.push([segment])
  }
  // Sorted again, since an interjection begins before later runs of the speech that it interrupts.
  return groups.flatMap(splitAtLargestGap).map(spanOf).flatMap(splitIntoEqualRuns).sort(byStart)
}

/** The index of the nearest run. If several overlap at this time it is the last one, which interrupted the others. */
const runAt = (runs: readonly Span[], time: number): number => {
  let best = { index: 0, distance: Number.POSITIVE_INFINITY }
  for (const [index, { start, end }] of runs.entries()) {
    if (start > time + best.distance) break
    const distance = Math.max(0, start - time, time - end)
    if (distance < best.distance || distance === 0) best = { index, distance }
  }
  return best.index
}

/** Returns one text for each run. The runs must be in time order. */
export const assignWordsToRuns = (runs: readonly Span[], words: readonly Word[]): string[] => {
  const texts = runs.map((): string[] => [])
  for (const [start, end, text] of words) texts[runAt(runs, (start + end) / 2)]?.push(text)
  return texts.map((parts) => spokenText(parts.join('')))
}

/** The audio range for transcribing a run alone: the run with a little padding where the neighbours leave room. */
export const retryWindow = (run: Span, previous?: Span, next?: Span): Span => {
  const earliest = previous ? (previous.end + run.start) / 2 : 0
  const latest = next ? (run.end + next.start) / 2 : Number.POSITIVE_INFINITY
  return {
    start: Math.min(run.start, Math.max(0, run.start - RUN_PAD_SEC, earliest)),
    end: Math.max(run.end, Math.min(run.end + RUN_PAD_SEC, latest)),
  }
}
