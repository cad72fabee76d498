import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { wavOf } from '@pelmoria/stand-ins/speech'
import { expect, test } from 'vitest'
import { tempFolder } from '../../testing/temp-db'
import { resampleToRate } from './resample'
import { MeetingWavWriter, readWavPcm16, recoverTruncatedWav } from './wav'

const fileWith = (bytes?: Buffer): string => {
  const file = path.join(tempFolder(), 'audio.wav')
  if (bytes) writeFileSync(file, bytes)
  return file
}
const THREE = wavOf(Float32Array.of(1, 0, -1))

test('the writer clips, resamples, and brings its header up to date every five seconds', () => {
  const file = fileWith()
  let now = 0
  const writer = MeetingWavWriter.create(file, () => now)
  writer.append(Float32Array.of(1.5, Number.NaN, -7), 16_000)
  expect(readWavPcm16(file)).toHaveLength(0)
  now = 5000
  expect(writer.append(new Float32Array(4800), 48_000)).toBe(1600)
  expect([...readWavPcm16(file)]).toEqual([1, 0, -1, ...new Float32Array(1600)])
  writer.close()
  expect(() => writer.append(new Float32Array(1), 16_000)).toThrow('meeting_wav_closed')
  expect(() => MeetingWavWriter.create(file)).toThrow('EEXIST')
})

test('resampling draws lines between the samples', () => {
  expect([...resampleToRate(Float32Array.of(0, 1), 8000, 16_000)]).toEqual([0, 0.5, 1, 1])
})

test.each([
  [0, []],
  [49, [1, 0]],
])('a file cut off at %i bytes recovers its whole samples', (length, samples) => {
  const file = fileWith(THREE.subarray(0, length))
  expect(recoverTruncatedWav(file)).toEqual({ durationSec: samples.length / 16_000 })
  expect(readFileSync(file)).toEqual(wavOf(Float32Array.from(samples)))
})

test('the reader skips other chunks, takes what a short file holds, and refuses other formats', () => {
  const read = (...parts: Buffer[]) => [...readWavPcm16(fileWith(Buffer.concat(parts)))]
  const [head, data] = [THREE.subarray(0, 36), THREE.subarray(36)]
  expect(read(head, Buffer.from('LIST\x01\0\0\0x\0'), data.subarray(0, -1))).toEqual([1, 0])
  expect(() => read(head)).toThrow('meeting_wav_invalid')
  expect(() => read(data)).toThrow('meeting_wav_invalid')
  expect(() => read(Buffer.from(THREE).fill(2, 22, 23))).toThrow('meeting_wav_unsupported_format')
})
