/*
 * Turns the sound of a media file into a base64 waveform. `waveformOf` checks the file, then looks
 * for a promise in the cache; if there is none, ffmpeg decodes the sound into a temporary folder
 * and `peaksOfPcm` reduces it to peaks. The cache holds promises instead of results, so requests
 * that overlap share one decoding.
 */
import path from 'node:path'
import type { TimelineMethods } from '@pelmoria/contract'
import { cut, entryStatus, withTempFolder } from '../../core'
import { FFMPEG_COPY, type FfmpegRunner, kindOf, readProbe } from '../../image'
import { Slots } from '../slots'
import { MEDIA_COPY } from '../texts'
import { withMedia } from './open-media'
import { PEAKS_RATE, peaksOfPcm } from './peaks-of-pcm'

const PEAKS_KEPT = 64
const PEAKS_AT_ONCE = 2
const REASON_MAX = 200

type Waveform = ReturnType<TimelineMethods['timeline.peaks']>

/** Waveforms of media files, with a cache for the latest ones. */
export class Peaks {
  /** The cache, by path, size and modification time. The most recently used entry is the last one. */
  private readonly cache = new Map<string, Promise<Waveform>>()
  private readonly slots = new Slots(PEAKS_AT_ONCE)

  constructor(private readonly ffmpeg: () => FfmpegRunner | undefined) {}

  async waveformOf(file: string, signal: AbortSignal): Promise<Waveform> {
    const { size, mtimeMs, mediaType } = await withMedia(file, (opened) => opened)
    if (kindOf(mediaType) === 'image') throw new Error(MEDIA_COPY.noSound)
    const key = `${file}\0${size}\0${mtimeMs}`
    const waveform = this.cache.get(key) ?? this.decode(key, file, signal)
    // `set` alone would leave an existing key in its old place. Deleting it first moves it to the
    // end, so the first key is the least recently used, and a 65th entry pushes that one out.
    this.cache.delete(key)
    this.cache.set(key, waveform)
    const [oldest] = this.cache.keys()
    if (this.cache.size > PEAKS_KEPT && oldest !== undefined) this.cache.delete(oldest)
    return waveform
  }

  private decode(key: string, file: string, signal: AbortSignal): Promise<Waveform> {
    const ffmpeg = this.ffmpeg()
    if (!ffmpeg) throw new Error(FFMPEG_COPY.missing)
    const decoded = this.slots.run(() => decodePeaks(ffmpeg, file, signal))
    // The caller still receives the failure, since `decoded` itself is returned. The comparison
    // protects a newer promise that has taken the same key.
    decoded.catch(() => {
      if (this.cache.get(key) === decoded) this.cache.delete(key) // Do not cache a failure.
    })
    return decoded
  }
}

const decodePeaks = (ffmpeg: FfmpegRunner, file: string, signal: AbortSignal): Promise<Waveform> =>
  withTempFolder('pmx-tl-peaks-', async (dir) => {
    // ffmpeg ends with an error when it has no output, so the exit code is ignored and only the
    // description on stderr is read.
    const described = await ffmpeg.run(['-hide_banner', '-i', file], { signal })
    signal.throwIfAborted()
    if (!readProbe(described.stderr).audio) throw new Error(MEDIA_COPY.noSound)
    const pcm = path.join(dir, 'pcm.raw')
    const { code, stderr } = await ffmpeg.run(
      [
        ...['-hide_banner', '-loglevel', 'error', '-y', '-i', file],
        ...['-map', '0:a:0', '-ac', '1', '-ar', String(PEAKS_RATE), '-f', 's16le', pcm],
      ],
      { signal },
    )
    signal.throwIfAborted()
    if (code !== 0 || !entryStatus(pcm)?.isFile()) {
      throw new Error(MEDIA_COPY.unheard(cut(stderr.trim().split(/\r?\n/).at(-1) ?? '', REASON_MAX)))
    }
    const { peaks, seconds } = await peaksOfPcm(pcm)
    // The rate comes from the real number of peaks, which is limited: 400 s of sound have 10,000
    // peaks, so 25 per second instead of 50.
    return {
      peaks: Buffer.from(peaks).toString('base64'),
      perSecond: seconds > 0 ? peaks.length / seconds : 0,
      seconds,
    }
  })
