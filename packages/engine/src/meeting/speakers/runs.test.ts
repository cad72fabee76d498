/*
 * Checks how segments become runs, how words are spread over them and which audio range a retry
 * uses, with times written as short strings.
 */
import { expect, test } from 'vitest'
import type { Word } from '../stt/whisper-wire'
import { assignWordsToRuns, buildSpeakerRuns, renumberSpeakers, retryWindow } from './runs'

/** Parses segments such as "0-20 21-30:1": start, end, and the speaker if it is not 0. */
const spans = (text: string) =>
  text.split(' ').map((one) => {
    const [start = 0, end = 0, speaker = 0] = one.split(/[-:]/).map(Number)
    return { start, end, speaker }
  })

test('speakers are numbered by their first segment', () => {
  expect(renumberSpeakers(spans('5-6:0 0-1:4 2-3:2 7-8:4'))).toEqual(spans('0-1:0 2-3:1 5-6:2 7-8:0'))
})

test.for([
  ['1.5 s apart join', '0-0.7 2.2-5', '0-5'],
  ['1.6 s apart do not', '0-2 3.6-5', '0-2 3.6-5'],
  ['another speaker ends a run', '0-2 2-3:1 3-5', '0-2 2-3:1 3-5'],
  ['a long group is split at its largest gap', '0-20 21-30 31.2-45', '0-30 31.2-45'],
  ['of equal gaps the first wins', '0-10.1 10.3-20 20.2-35', '0-10.1 10.3-35'],
  ['an interjection stands between the parts of a long segment', '0-75 10-12:1', '0-25 10-12:1 25-50 50-75'],
] as const)('runs: %s', ([, segments, runs]) => {
  // In floating point 2.2 - 0.7 is slightly more than 1.5, so the first case also depends on gaps
  // being rounded to milliseconds. In the split case the gaps are 1 and 1.2 s, and the part 0-30
  // stays whole because exactly 30 s is allowed.
  expect(buildSpeakerRuns(spans(segments))).toEqual(spans(runs))
})

test('a word goes to the run that has cut in, or to the nearest and earlier one', () => {
  const words: Word[] = [
    [1, 2, ' 긴'],
    [4, 5, ' 네'],
    [10.5, 11.5, ' 말'],
    [12, 13, ' ...'],
    [40, 41, ' 2'],
  ]
  // The middle of a word decides. 4.5 lies in two runs and goes to the later one; 11 is 1 s from
  // both the first and the third run and goes to the earlier.
  expect(assignWordsToRuns(spans('0-10 4-6 12-14 20-22'), words)).toEqual(['긴 말', '네', '', '2'])
  expect(assignWordsToRuns([], words)).toEqual([])
})

test.for([
  ['0-1 5-8 20-21', 4.75, 8.25],
  ['0-4.75 5-8 8.25-9', 4.875, 8.125],
  ['0-20 8-11 9-30', 8, 11],
] as const)('the middle run of %s is transcribed again from %d to %d', ([runs, start, end]) => {
  const [previous, run = { start: 0, end: 0 }, next] = spans(runs)
  // In the last case the midpoints 14 and 10 would cut the run short, so its own bounds 8 and 11
  // win.
  expect(retryWindow(run, previous, next)).toEqual({ start, end })
})
