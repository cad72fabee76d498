import { MEETING_SAMPLE_RATE } from '@pelmoria/contract'

/**
 * Lowers the sampling rate by averaging groups of samples. A group may span two pieces, so each recording needs a
 * downsampler of its own.
 */
export const createDownsampler = (outRate = MEETING_SAMPLE_RATE) => {
  let group = { rate: 0, carried: 0, sum: 0, count: 0 }
  return (samples: Float32Array, rate: number): { samples: Float32Array; rate: number } => {
    if (rate <= outRate) return { samples, rate }
    if (rate !== group.rate) group = { rate, carried: 0, sum: 0, count: 0 }
    const step = rate / outRate
    const out = new Float32Array(Math.ceil((samples.length + group.carried + 1) / step))
    let length = 0
    for (const sample of samples) {
      group.sum += sample
      group.count++
      if (++group.carried < step) continue
      out[length++] = group.sum / group.count
      group.sum = 0
      group.count = 0
      group.carried -= step // keeps the fraction, since `step` need not be a whole number
    }
    return { samples: out.subarray(0, length), rate: outRate }
  }
}
