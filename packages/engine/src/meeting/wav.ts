/** A meeting's audio file: 16 kHz mono 16-bit PCM behind a header of 44 bytes. */
import {
  closeSync,
  fstatSync,
  fsync,
  fsyncSync,
  ftruncateSync,
  openSync,
  readFileSync,
  writeSync,
} from 'node:fs'
import { MEETING_SAMPLE_RATE, PCM16_SCALE, wavHeader } from '@pelmoria/contract'
import { meetingError } from './meeting-error'
import { resampleToRate } from './resample'

const HEADER_BYTES = 44
const BYTES_PER_SAMPLE = 2
const HEADER_PATCH_INTERVAL_MS = 5000

const countWholeSamples = (bytes: number): number => Math.floor(Math.max(0, bytes) / BYTES_PER_SAMPLE)
const secondsOf = (dataBytes: number): number => countWholeSamples(dataBytes) / MEETING_SAMPLE_RATE

export class MeetingWavWriter {
  private dataBytes = 0
  private lastPatchAt: number
  private closed = false
  private syncing = false
  private syncError: Error | null = null

  private constructor(
    private readonly handle: number,
    private readonly now: () => number,
  ) {
    this.lastPatchAt = now()
  }

  /** Throws when the file exists. */
  static create(file: string, now: () => number = Date.now): MeetingWavWriter {
    const handle = openSync(file, 'wx')
    try {
      writeHeader(handle, 0)
    } catch (error) {
      closeSync(handle)
      throw error
    }
    return new MeetingWavWriter(handle, now)
  }

  get durationSec(): number {
    return secondsOf(this.dataBytes)
  }

  /** Returns how many samples were added. */
  append(samples: Float32Array, sampleRate: number): number {
    if (this.closed) throw meetingError('meeting_wav_closed')
    const bytes = encodePcm16(resampleToRate(samples, sampleRate, MEETING_SAMPLE_RATE))
    const start = HEADER_BYTES + this.dataBytes
    // On a nearly full disk a write may store only a part without an error. The write of the rest then fails.
    for (let done = 0; done < bytes.length; ) {
      const written = writeSync(this.handle, bytes, done, bytes.length - done, start + done)
      done += written
      this.dataBytes += written
    }
    if (this.syncError) throw this.syncError
    if (this.now() - this.lastPatchAt >= HEADER_PATCH_INTERVAL_MS) this.patchHeader()
    return bytes.length / BYTES_PER_SAMPLE
  }

  /** Updates the sizes in the header and flushes the file to disk. */
  flushHeader(): void {
    if (this.closed) return
    this.writeSizes()
    fsyncSync(this.handle)
  }

  close(): void {
    if (this.closed) return
    try {
      this.flushHeader()
    } finally {
      this.closed = true
      if (!this.syncing) closeSync(this.handle) // otherwise `patchHeader` closes it after its flush
    }
  }

  /**
   * Flushes asynchronously, so that a slow disk does not block the engine during a recording. If that fails, the next
   * append throws the error.
   */
  private patchHeader(): void {
    this.writeSizes()
    if (this.syncing) return
    this.syncing = true
    fsync(this.handle, (error) => {
      this.syncing = false
      this.syncError = error
      if (this.closed) closeSync(this.handle)
    })
  }

  private writeSizes(): void {
    writeHeader(this.handle, countWholeSamples(this.dataBytes) * BYTES_PER_SAMPLE)
    this.lastPatchAt = this.now()
  }
}

/** Repairs a file whose header counts fewer samples than the file has. */
export const recoverTruncatedWav = (file: string): { durationSec: number } => {
  const handle = openSync(file, 'r+')
  try {
    const { size } = fstatSync(handle)
    const dataBytes = countWholeSamples(size - HEADER_BYTES) * BYTES_PER_SAMPLE
    if (size !== HEADER_BYTES + dataBytes) ftruncateSync(handle, HEADER_BYTES + dataBytes)
    writeHeader(handle, dataBytes)
    fsyncSync(handle)
    return { durationSec: secondsOf(dataBytes) }
  } finally {
    closeSync(handle)
  }
}

export const readWavPcm16 = (file: string): Float32Array => {
  const wav = readFileSync(file)
  const tagAt = (at: number): string => wav.toString('latin1', at, at + 4)
  if (tagAt(0) !== 'RIFF' || tagAt(8) !== 'WAVE') throw meetingError('meeting_wav_invalid')
  let isSupported = false
  for (let at = 12; at + 8 <= wav.length; ) {
    const size = wav.readUInt32LE(at + 4)
    const body = wav.subarray(at + 8, at + 8 + size)
    if (tagAt(at) === 'fmt ') isSupported = isMeetingFormat(body)
    if (tagAt(at) === 'data') {
      if (!isSupported) throw meetingError('meeting_wav_unsupported_format')
      return decodePcm16(body)
    }
    at += 8 + size + (size % 2)
  }
  throw meetingError('meeting_wav_invalid')
}

export const decodePcm16 = (bytes: Uint8Array): Float32Array => {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  const samples = new Float32Array(countWholeSamples(bytes.length))
  for (let i = 0; i < samples.length; i++)
    samples[i] = view.getInt16(i * BYTES_PER_SAMPLE, true) / PCM16_SCALE
  return samples
}

const encodePcm16 = (samples: Float32Array): Uint8Array => {
  const view = new DataView(new ArrayBuffer(samples.length * BYTES_PER_SAMPLE))
  for (let i = 0; i < samples.length; i++) {
    const sample = samples[i] ?? 0
    const clamped = Number.isFinite(sample) ? Math.max(-1, Math.min(1, sample)) : 0
    view.setInt16(i * BYTES_PER_SAMPLE, Math.round(clamped * PCM16_SCALE), true)
  }
  return new Uint8Array(view.buffer)
}

/** Whether the "fmt " chunk declares 16-bit PCM with one channel at the meetings' sample rate. */
const isMeetingFormat = (format: Buffer): boolean =>
  format.length >= 16 &&
  format.readUInt16LE(0) === 1 &&
  format.readUInt16LE(2) === 1 &&
  format.readUInt32LE(4) === MEETING_SAMPLE_RATE &&
  format.readUInt16LE(14) === 16

const writeHeader = (handle: number, dataBytes: number): void => {
  writeSync(handle, wavHeader(dataBytes, MEETING_SAMPLE_RATE), 0, HEADER_BYTES, 0)
}
