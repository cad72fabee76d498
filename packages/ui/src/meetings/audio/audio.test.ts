import type { EngineClient } from '@pelmoria/contract'
import { afterEach, expect, test, vi } from 'vitest'
import { createDownsampler } from './downsampler'
import { createDropSensor } from './drop-sensor'
import { pcm16Base64, sendDevicePiece } from './pieces'
import { createResampler } from './resampler'
import { joinSamples, mixToMono } from './samples'

afterEach(() => vi.useRealTimers())

test('a box that one piece leaves open is finished by the next, unless the rate changes', () => {
  const downsample = createDownsampler()
  const out = (rate: number, ...samples: number[]) => [
    ...downsample(Float32Array.from(samples), rate).samples,
  ]
  expect(out(48_000, 1)).toEqual([])
  expect(out(8000, 7)).toEqual([7])
  expect(out(48_000, 2, 3, 9)).toEqual([2])
  expect(out(32_000, 1, 3)).toEqual([2])
  expect(downsample(new Float32Array(44_101), 44_100).samples).toHaveLength(16_000)
})

test('samples are clamped to 16 bits, and what is no number is silence', () => {
  const samples = new Float32Array(40_000)
  samples.set([1.5, -2, Number.NaN, 0.5], 39_996)
  const bytes = Uint8Array.from(atob(pcm16Base64(samples)), (letter) => letter.charCodeAt(0))
  expect([...new Int16Array(bytes.buffer).slice(39_996)]).toEqual([32_767, -32_767, 0, 16_384])
})

test.each([
  ['no block is missing', 0, []],
  ['two seconds are missing', 24, [30]],
])('the drop sensor over 70 s, when %s', (_, missing, reportedAt) => {
  const sensor = createDropSensor(48_000)
  const seconds = Array.from({ length: 820 }, (_, block) => (block * 4096) / 48_000).toSpliced(100, missing)
  expect(seconds.filter((at) => sensor.feed(4096, at * 1000)).map(Math.floor)).toEqual(reportedAt)
})

test.each([
  ['timeout', 3, [0, 500, 1500, 3500], 'sent'],
  ['disconnected', 999, [288_500, 293_500, 298_500, 303_500], 'failed'],
  ['pc_only', 1, [0], 'failed'],
])('a device piece that fails with %s, %i times', async (code, failures, lastTries, outcome) => {
  vi.useFakeTimers({ now: 0 })
  const tries: number[] = []
  const call = async () => {
    if (tries.push(Date.now()) <= failures) throw Object.assign(new Error(), { code })
  }
  const piece = { id: 'm', samples: new Float32Array(1), rate: 16_000, seq: 1 }
  const sending = sendDevicePiece({ call } as unknown as EngineClient, piece).then(
    () => 'sent',
    () => 'failed',
  )
  // Not `runAllTimersAsync`: an earlier test file may have left an endless timer on the fake clock.
  await vi.advanceTimersByTimeAsync(310_000)
  expect([await sending, tries.slice(-4)]).toEqual([outcome, lastTries])
})

const tone = (hz: number, rate: number) =>
  Float32Array.from({ length: rate }, (_, at) => Math.sin((2 * Math.PI * hz * at) / rate))

test.each([
  [44_100, 1000, tone(1000, 16_000)],
  [8000, 1000, tone(1000, 16_000)],
  [48_000, 12_000, new Float32Array(16_000)],
])('a second at %i Hz of a %i Hz tone, resampled in uneven blocks', (rate, hz, expected) => {
  const resampler = createResampler(rate, 16_000)
  const input = tone(hz, rate)
  const blocks = [input.subarray(0, 3), input.subarray(3, 1155), input.subarray(1155)]
  const out = joinSamples([...blocks.map(resampler.push), resampler.end()])
  expect(Math.abs(out.length - 16_000)).toBeLessThanOrEqual(1)
  const errors = expected.map((sample, at) => Math.abs(sample - (out[at] ?? 0))).slice(20, -20)
  expect(Math.max(...errors)).toBeLessThan(0.01)
})

test('channels are mixed to their mean', () => {
  expect([...mixToMono([Float32Array.of(1, 0), Float32Array.of(0, -0.5)])]).toEqual([0.5, -0.25])
})
