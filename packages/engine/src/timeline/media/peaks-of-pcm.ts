import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'

export const PEAKS_RATE = 4000
const PEAKS_PER_SECOND = 50
const PEAKS_MAX = 10_000
const FULL_SCALE = 0x8000

/** The waveform of a raw, mono 16-bit sound file: the loudest sample of each short interval, from 0 to 255. */
export const peaksOfPcm = async (file: string): Promise<{ peaks: Uint8Array; seconds: number }> => {
  const samples = Math.floor((await stat(file)).size / 2)
  const seconds = samples / PEAKS_RATE
  const peaks = new Uint8Array(Math.min(PEAKS_MAX, Math.ceil(seconds * PEAKS_PER_SECOND)))
  const samplesPerPeak = samples / peaks.length
  let sampleIndex = 0
  // An even chunk size, so that no sample is split.
  for await (const bytes of createReadStream(file, { highWaterMark: 64 * 1024 })) {
    const piece: Buffer = bytes
    for (let i = 0; i + 1 < piece.length; i += 2, sampleIndex++) {
      const peak = Math.floor(sampleIndex / samplesPerPeak)
      const level = Math.round((Math.abs(piece.readInt16LE(i)) / FULL_SCALE) * 255)
      if (level > (peaks[peak] ?? 255)) peaks[peak] = level
    }
  }
  return { peaks, seconds }
}
