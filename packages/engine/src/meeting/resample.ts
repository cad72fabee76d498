const isRate = (rate: number): boolean => Number.isFinite(rate) && rate > 0

/** Resamples one chunk by linear interpolation. No state is carried over to the next chunk. */
export const resampleToRate = (samples: Float32Array, fromRate: number, toRate: number): Float32Array => {
  if (samples.length === 0 || !isRate(fromRate) || !isRate(toRate) || fromRate === toRate) return samples
  const out = new Float32Array(Math.max(1, Math.round((samples.length * toRate) / fromRate)))
  const step = fromRate / toRate
  const last = samples.length - 1
  for (let i = 0; i < out.length; i++) {
    const x = i * step
    const left = Math.floor(x)
    const weight = x - left
    out[i] = (samples[left] ?? 0) * (1 - weight) + (samples[Math.min(left + 1, last)] ?? 0) * weight
  }
  return out
}
