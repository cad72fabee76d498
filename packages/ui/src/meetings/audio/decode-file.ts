// Decodes an audio file as a stream. The browser's own decoder needs the whole file at once, and fails on recordings
// longer than about an hour and a half.
import {
  ALL_FORMATS,
  type AudioSample,
  AudioSampleSink,
  BlobSource,
  Input,
  type InputAudioTrack,
} from 'mediabunny'
import { createResampler } from './resampler'
import { joinSamples, mixToMono } from './samples'
import { withWavSizes } from './unfinished-wav'

export interface DecodedFile {
  /** The file's duration, including padding. */
  seconds: number
  /** How much of `seconds` may be padding that a lossy encoder added. */
  paddingSec: number
  /** Number of damaged places found so far. Silence replaces them. */
  readonly gaps: number
  /** Yields at most the first `length` samples, mono, in pieces of `size`; the last may be shorter. */
  pieces(size: number, length: number): AsyncGenerator<Float32Array, void>
  close(): void
}

const LOSSY_PADDING_SEC = 0.2
/** Shorter gaps come from rounded timestamps. */
const MIN_GAP_SEC = 0.01
const MAX_GAP_SEC = 30

/** Rejects when the file has no sound that this browser can decode. */
export const decodeToMono = (file: Blob, rate: number): Promise<DecodedFile> =>
  decodeAsStream(file, rate).catch(() => decodeWhole(file, rate))

/** The browser's decoder reads some files that the stream decoder refuses, such as a truncated Ogg file. */
const decodeWhole = async (file: Blob, rate: number): Promise<DecodedFile> => {
  const sound = await new OfflineAudioContext(1, 1, rate).decodeAudioData(await file.arrayBuffer())
  const channels = Array.from({ length: sound.numberOfChannels }, (_, n) => sound.getChannelData(n))
  return {
    seconds: sound.duration,
    paddingSec: LOSSY_PADDING_SEC,
    gaps: 0,
    pieces: (size, length) => inPieces([mixToMono(channels)], size, length),
    close: () => {},
  }
}

const decodeAsStream = async (file: Blob, rate: number): Promise<DecodedFile> => {
  const input = new Input({ source: new BlobSource(await withWavSizes(file)), formats: ALL_FORMATS })
  try {
    const track = await input.getPrimaryAudioTrack()
    if (!track || !(await track.canDecode())) throw new Error('no decodable audio track')
    // Decode one sample now: `canDecode` can be true although the decoder refuses the sampling rate.
    const first = await track.getFirstTimestamp()
    const sample = await new AudioSampleSink(track).getSample(first)
    sample?.close()
    const start = Math.max(0, first)
    const end = await track.computeDuration()
    let gaps = 0
    const samples = () => samplesOf(track, end, () => gaps++)
    return {
      seconds: end - start,
      get gaps() {
        return gaps
      },
      paddingSec: /^(pcm|flac)/.test((await track.getCodec()) ?? '') ? 0 : LOSSY_PADDING_SEC,
      pieces: (size, length) => inPieces(resampled(samples(), rate), size, length),
      close: () => input.dispose(),
    }
  } catch (error) {
    input.dispose()
    throw error
  }
}

/** The decoder throws at a damaged place. Like media players, this continues behind it. */
async function* samplesOf(track: InputAudioTrack, end: number, onGap: () => void) {
  const sink = new AudioSampleSink(track)
  let reached: number | undefined
  let skipped = 0
  for (;;) {
    try {
      for await (const sample of sink.samples(reached && reached + skipped)) {
        reached = sample.timestamp + sample.duration
        skipped = 0
        yield sample
      }
      return
    } catch (error) {
      if (reached === undefined || skipped > MAX_GAP_SEC) throw error
      if (skipped === 0) onGap()
      skipped = 2 * skipped || 0.1
      if (reached + skipped >= end) return
    }
  }
}

async function* resampled(decoded: AsyncIterable<AudioSample>, rate: number) {
  let resampler: ReturnType<typeof createResampler> | undefined
  let inRate = 0
  let end: number | undefined
  for await (const sample of decoded) {
    if (sample.sampleRate !== inRate) {
      if (resampler) yield resampler.end()
      inRate = sample.sampleRate
      resampler = createResampler(inRate, rate)
    }
    const gapSec = sample.timestamp - (end ?? sample.timestamp)
    if (resampler && gapSec > MIN_GAP_SEC) yield resampler.push(new Float32Array(gapSec * inRate))
    end = sample.timestamp + sample.duration
    // Samples before time 0 only prime the decoder, so they are dropped.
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

async function* inPieces(blocks: AsyncIterable<Float32Array> | Float32Array[], size: number, length: number) {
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
