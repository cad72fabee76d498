import { createHash } from 'node:crypto'
import { wavHeader } from '@pelmoria/contract'

const RATE = 16_000
const NOTES = [262, 294, 330, 392, 440, 523]

/** A WAV file with two notes per second, derived from the prompt. */
export const melody = (prompt: string, seconds: number): Buffer => {
  const tune = [...createHash('sha256').update(prompt).digest()].map(
    (byte) => NOTES[byte % NOTES.length] ?? 0,
  )
  const samples = new Int16Array(Math.round(RATE * seconds))
  for (let at = 0; at < samples.length; at++) {
    const beat = (2 * at) / RATE
    const note = tune[Math.floor(beat) % tune.length] ?? 0
    samples[at] = 9000 * (1 - (beat % 1)) * Math.sin((2 * Math.PI * note * at) / RATE)
  }
  return Buffer.concat([wavHeader(samples.byteLength, RATE), Buffer.from(samples.buffer)])
}
