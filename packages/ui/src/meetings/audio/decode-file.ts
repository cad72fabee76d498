// A file is decoded as a stream: the browser's own decoder wants it whole, and gives up after an hour and a half.
import { ALL_FORMATS, type AudioSample, AudioSampleSink, BlobSource, Input } from 'mediabunny'
import { createResampler } from './resampler'
import { joinSamples, mixToMono } from './samples'

export interface DecodedFile {
  /** As the container tells it. */
  seconds: number
  /** What an encoder may have added to the length. */
  paddingSec: number
  /** The first `length` samples at most, mono, in pieces of `size`; the last may be shorter. */
  pieces(size: number, length: number): AsyncGenerator<Float32Array, void>
  close(): void
}

const LOSSY_PADDING_SEC = 0.2

/** Fails when the file holds no sound that this browser can decode. */
export const decodeToMono = async (file: Blob, rate: number): Promise<DecodedFile> => {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS })
  try {
    const track = await input.getPrimaryAudioTrack()
    if (!track || !(await track.canDecode())) throw new Error('no decodable audio track')
    const start = Math.max(0, await track.getFirstTimestamp())
    return {
      seconds: (await track.computeDuration()) - start,
      paddingSec: /^(pcm|flac)/.test((await track.getCodec()) ?? '') ? 0 : LOSSY_PADDING_SEC,
      pieces: (size, length) => inPieces(resampled(new AudioSampleSink(track).samples(), rate), size, length),
      close: () => input.dispose(),
    }
  } catch (error) {
    input.dispose()
    throw error
  }
}

async function* resampled(decoded: AsyncIterable<AudioSample>, rate: number) {
  let resampler: ReturnType<typeof createResampler> | undefined
  let inRate = 0
  for await (const sample of decoded) {
    if (sample.sampleRate !== inRate) {
      if (resampler) yield resampler.end()
      inRate = sample.sampleRate
      resampler = createResampler(inRate, rate)
    }
    // What lies before time 0 only warms the decoder up.
    const skipped = Math.max(0, Math.round(-sample.timestamp * inRate))
    const channels = Array.from({ length: sample.numberOfChannels }, (_, planeIndex) => {
      const channel = new Float32Array(sample.numberOfFrames)
      sample.copyTo(channel, { planeIndex, format: 'f32-planar' })
      return channel.subarray(skipped)
    })
    sample.close()
    if (resampler) yield resampler.push(mixToMono(channels))
  }
  if (resampler) yield resampler.end()
}

async function* inPieces(blocks: AsyncIterable<Float32Array>, size: number, length: number) {
  let held: Float32Array[] = []
  let count = 0
  let left = length
  for await (const whole of blocks) {
    const block = whole.subarray(0, left)
    left -= block.length
    held.push(block)
    count += block.length
    if (count >= size) {
      let rest = joinSamples(held)
      for (; rest.length >= size; rest = rest.subarray(size)) yield rest.subarray(0, size)
      held = [rest]
      count = rest.length
    }
    if (left === 0) break
  }
  if (count > 0) yield joinSamples(held)
}
