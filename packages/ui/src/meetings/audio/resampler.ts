import { joinSamples } from './samples'

/** Number of positions between two input samples for which the filter is precomputed. */
const PHASES = 256
/** Zero crossings of the filter on each side. */
const LOBES = 8

/**
 * Changes the sampling rate of a stream with a windowed sinc filter, so that high frequencies do not alias into speech.
 */
export const createResampler = (inRate: number, outRate: number) => {
  if (inRate === outRate) return { push: (samples: Float32Array) => samples, end: () => new Float32Array() }
  const step = inRate / outRate
  const reach = Math.ceil(LOBES * Math.max(1, step))
  const taps = 2 * reach
  const filters = filterTable(reach, Math.min(1, 1 / step))
  /** Input samples that later output still needs. The stream begins with silence. */
  let held: Float32Array = new Float32Array(reach - 1)
  let position = 0

  const push = (samples: Float32Array): Float32Array => {
    const input = joinSamples([held, samples])
    const out = new Float32Array(Math.max(0, Math.ceil((input.length - taps + 1 - position) / step)))
    for (let index = 0; index < out.length; index++) {
      const at = position + index * step
      const first = Math.floor(at)
      const filter = Math.floor((at - first) * PHASES) * taps
      let sum = 0
      for (let tap = 0; tap < taps; tap++) sum += (input[first + tap] ?? 0) * (filters[filter + tap] ?? 0)
      out[index] = sum
    }
    position += out.length * step
    held = input.subarray(Math.floor(position))
    position %= 1
    return out
  }
  return { push, end: () => push(new Float32Array(reach)) }
}

/** Windowed sinc filters (Hann), one for each phase, normalised to a gain of 1. */
const filterTable = (reach: number, cutoff: number) =>
  joinSamples(
    Array.from({ length: PHASES }, (_, phase) => {
      const filter = Float32Array.from({ length: 2 * reach }, (_, tap) => {
        const distance = tap - (reach - 1) - phase / PHASES
        const angle = Math.PI * cutoff * distance
        return (angle === 0 ? 1 : Math.sin(angle) / angle) * (1 + Math.cos((Math.PI * distance) / reach))
      })
      const gain = filter.reduce((sum, weight) => sum + weight)
      return filter.map((weight) => weight / gain)
    }),
  )
