// Audio for meetings. The stand-in models know two voices: a low tone that says "가", and a high one that says "나".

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
  const wav = Buffer.alloc(44 + samples.length * 2)
  wav.write('RIFF....WAVEfmt ')
  wav.writeUInt32LE(wav.length - 8, 4)
  wav.writeUInt32LE(16, 16)
  wav.writeUInt16LE(1, 20)
  wav.writeUInt16LE(1, 22)
  wav.writeUInt32LE(RATE, 24)
  wav.writeUInt32LE(RATE * 2, 28)
  wav.writeUInt16LE(2, 32)
  wav.writeUInt16LE(16, 34)
  wav.write('data', 36)
  wav.writeUInt32LE(samples.length * 2, 40)
  for (let at = 0; at < samples.length; at++)
    wav.writeInt16LE(Math.round((samples[at] ?? 0) * 32_767), 44 + at * 2)
  return wav
}
