/*
 * Feeds artificial sound through the segmenter and compares the pieces in frames, the unit in
 * which its limits are easiest to count.
 */
import { expect, test } from 'vitest'
import { createSpeechSegmenter } from './speech-segmenter'

/**
 * 0.03 s at 16,000 samples per second.
 */
const FRAME = 480
const LOUD = 0.3

/** Stretches of a steady level, each with its length in frames. */
type Sound = [level: number, frames: number][]

/**
 * A fractional count puts the change of level inside a frame: 20.3 frames are 9,744 samples.
 */
const samplesOf = (sound: Sound) =>
  Float32Array.from(sound.flatMap(([level, frames]) => Array<number>(Math.round(frames * FRAME)).fill(level)))

/** Returns the start and end of each piece, in frames. The sound arrives in chunks that do not match the frames. */
const piecesOf = (sound: Sound) => {
  const segmenter = createSpeechSegmenter()
  const samples = samplesOf(sound)
  const pieces = []
  for (let at = 0; at < samples.length; at += 333)
    pieces.push(...segmenter.push(samples.subarray(at, at + 333)))
  const last = segmenter.flush()
  return [...pieces, ...(last ? [last] : [])].map(({ start, end, samples }) => {
    const frames = [start, end].map((seconds) => Math.round(seconds / 0.03))
    expect(samples.length).toBe(Math.round((end - start) * 16_000))
    return frames
  })
}

// biome-ignore format: one case in each line
test.for<[string, Sound, number[][]]>([
  ['silence gives nothing', [[0, 500]], []],
  ['a click of 9 frames is dropped', [[0, 20], [LOUD, 9], [0, 30]], []],
  ['a burst that touches 10 frames is kept', [[0, 20.3], [LOUD, 9], [0, 30.7]], [[13, 37]]],
  ['speech gets its lead-in and tail', [[0, 20], [LOUD, 33], [0, 20], [LOUD, 10], [0, 20]], [[13, 60], [66, 90]]],
  ['a pause of 19 frames does not end it', [[0, 20], [LOUD, 33], [0, 19], [LOUD, 10], [0, 20]], [[13, 89]]],
  ['12 s are cut at the quietest recent frame', [[0, 7], [LOUD, 360], [0.2, 1], [LOUD, 40], [0, 20]], [[0, 368], [368, 415]]],
  ['a steady sound counts as speech for about 24 s', [[0, 7], [LOUD, 1500]], [[0, 400], [400, 800], [800, 825]]],
  ['a sound from the very start is the floor', [[LOUD, 100]], []],
  ['the end takes the open piece, without an unfinished frame', [[0, 3], [LOUD, 10.5]], [[0, 13]]],
  ['the end drops too little speech', [[0, 3], [LOUD, 9.5]], []],
  ['a sample that is no number counts as silence', [[0, 5], [Number.NaN, 1], [0, 14], [LOUD, 20], [0, 20]], [[13, 47]]],
])('%s', ([, sound, pieces]) => {
  // In the lead-in case speech fills frames 20 to 52. Seven frames of padding on both sides give
  // 13 and 60, and the piece ends once 20 quiet frames have passed. In the steady case the noise
  // floor closes 0.0005 of its distance to the level per frame. After about 811 frames it has
  // reached a third of the level, so the sound stops counting as speech near frame 818, and the
  // padding leads to 825.
  expect(piecesOf(sound)).toEqual(pieces)
})
