import { createHash } from 'node:crypto'
import { RATE, wavOf } from '../../speech/voices'

const LOUDNESS = 0.27
const NOTES = [262, 294, 330, 392, 440, 523]

/** A WAV file with two notes per second, derived from the prompt. */
export const melody = (prompt: string, seconds: number): Buffer => {
  const tune = [...createHash('sha256').update(prompt).digest()].map(
    (byte) => NOTES[byte % NOTES.length] ?? 0,
  )
  const samples = Float32Array.from({ length: Math.round(RATE * seconds) }, (_, at) => {
    const beat = (2 * at) / RATE
    const note = tune[Math.floor(beat) % tune.length] ?? 0
    return LOUDNESS * (1 - (beat % 1)) * Math.sin((2 * Math.PI * note * at) / RATE)
  })
  return wavOf(samples)
}
