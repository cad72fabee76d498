export const joinSamples = (blocks: readonly Float32Array[]): Float32Array => {
  const joined = new Float32Array(blocks.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const block of blocks) {
    joined.set(block, at)
    at += block.length
  }
  return joined
}

/** The mean of the channels. */
export const mixToMono = (channels: readonly Float32Array[]): Float32Array => {
  const [first = new Float32Array()] = channels
  if (channels.length < 2) return first
  const mono = new Float32Array(first.length)
  for (const channel of channels) {
    for (let i = 0; i < mono.length; i++) mono[i] = (mono[i] ?? 0) + (channel[i] ?? 0) / channels.length
  }
  return mono
}

/** The loudness from 0 to 1, for the level meter. */
export const levelOf = (block: Float32Array): number =>
  Math.min(1, 4 * Math.sqrt(block.reduce((sum, sample) => sum + sample * sample, 0) / block.length))
