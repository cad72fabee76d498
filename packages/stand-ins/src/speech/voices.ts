// Audio for meetings. The stand-in models know two voices: a low tone that says "가", and a high one that says "나".

import { PCM16_SCALE, wavHeader } from '@pelmoria/contract'

export const TONE_HZ = { low: 400, high: 2000 }
export const RATE = 16_000
const LOUDNESS = 0.3

/** Who speaks, and from which second to which. Turns may overlap. */
export type Turn = [voice: keyof typeof TONE_HZ, start: number, end: number]

/** Samples at 16000 Hz, silent between the turns. */
export const conversation = (turns: Turn[], seconds = Math.max(0, ...turns.map(([, , end]) => end + 1))) => {
  const samples = new Float32Array(Math.round(seconds * RATE))
  for (const [voice, start, end] of turns) {
    const step = (2 * Math.PI * TONE_HZ[voice]) / RATE
    for (let at = Math.round(start * RATE); at < end * RATE; at++)
      samples[at] = (samples[at] ?? 0) + LOUDNESS * Math.sin(step * at)
  }
  return samples
}

/** A 16-bit mono WAV file of samples at 16000 Hz. */
export const wavOf = (samples: Float32Array): Buffer => {
  const data = Int16Array.from(samples, (sample) => Math.round(sample * PCM16_SCALE))
  return Buffer.concat([wavHeader(data.byteLength, RATE), Buffer.from(data.buffer)])
}
