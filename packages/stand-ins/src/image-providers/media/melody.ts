import { createHash } from 'node:crypto'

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
  const header = Buffer.from('RIFF    WAVEfmt                     data    ', 'latin1')
  header.writeUInt32LE(36 + samples.byteLength, 4)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20) // uncompressed samples
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(RATE, 24)
  header.writeUInt32LE(2 * RATE, 28)
  header.writeUInt16LE(2, 32)
  header.writeUInt16LE(16, 34)
  header.writeUInt32LE(samples.byteLength, 40)
  return Buffer.concat([header, Buffer.from(samples.buffer)])
}
