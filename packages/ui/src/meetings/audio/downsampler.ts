import { MEETING_SAMPLE_RATE } from '@pelmoria/contract'

/**
 * Lowers the sampling rate by averaging groups of samples. A group may span two pieces, so each recording needs a
 * downsampler of its own.
 */
export const createDownsampler = (outRate = MEETING_SAMPLE_RATE) => {
  let box = { rate: 0, carried: 0, sum: 0, count: 0 }
  return (samples: Float32Array, rate: number): { samples: Float32Array; rate: number } => {
    if (rate <= outRate) return { samples, rate }
    if (rate !== box.rate) box = { rate, carried: 0, sum: 0, count: 0 }
    const step = rate / outRate
    const out = new Float32Array(Math.ceil((samples.length + box.carried + 1) / step))
    let length = 0
    for (const sample of samples) {
      box.sum += sample
      box.count++
      if (++box.carried < step) continue
      out[length++] = box.sum / box.count
      box.sum = 0
      box.count = 0
      box.carried -= step
    }
    return { samples: out.subarray(0, length), rate: outRate }
  }
}
