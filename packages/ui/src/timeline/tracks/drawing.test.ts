import type { TextTrack, Timeline } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { short, timecode } from '../display'
import { readTimeline } from '../edit/read-timeline'
import { PlacedClips } from '../program/placed-clips'
import { clipsInSight } from './clips-in-sight'
import { tickSpacing } from './ruler'
import { waveBars } from './wave'

test.each([
  [0, 30, '00:00:00:00'],
  [3723.5, 25, '01:02:03:13'],
  [60, 29.97, '00:00:59:28'],
  [-1, 24, '00:00:00:00'],
])('%f s at %f frames a second is %s', (seconds, fps, text) => {
  expect(timecode(seconds, fps)).toBe(text)
})

test('ticks never stand too close', () => {
  expect([928 / 60, 112, 0.01].map(tickSpacing)).toEqual([5, 0.5, 600])
  expect(short(65.9)).toBe('1:05')
})

test('a bar is as high as the loudest moment that it stands for', () => {
  const peaks = { bins: new Uint8Array([0, 51, 102, 255]), perSecond: 2 }
  expect(waveBars(peaks, { in: 0, out: 2 }, 6)).toEqual([0.2, 1])
  expect(waveBars(peaks, { in: 0.5, out: 1.5, volume: 0.5 }, 7)).toEqual([0.1, 0.2])
  expect(waveBars(peaks, { in: 5, out: 6 }, 3)).toEqual([0])
  expect(waveBars(peaks, { in: 0, out: 2 }, 9999)).toHaveLength(400)
})

test('of many short clips those are drawn that can be told apart, and the selected one', () => {
  const clips = Array.from({ length: 2000 }, (_, at) => ({ id: `s${at}`, text: '.', at, duration: 0.5 }))
  const track: TextTrack = { id: 'S1', kind: 'text', clips }
  const drawn = clipsInSight(track, { from: 0, to: 100 }, 30, 0.5, (id) => id === 's1999')
  expect(drawn.length).toBeLessThan(60)
  expect(drawn.at(-1)?.id).toBe('s1999')
  expect(clipsInSight(track, { from: 900, to: 1000 }, 30, 100, () => false).map(({ id }) => id)).toEqual([
    's9',
    's10',
  ])
})

test('whatever stands in a faulty file, what is left of it can be drawn', () => {
  const clip = { id: 'c', at: 0, transitionIn: { kind: 'fade', seconds: 1 }, keys: [{ t: 0, x: 1 }] }
  const whole = {
    version: 2,
    fps: 30,
    width: 1920,
    height: 1080,
    media: { a: { file: 'a.mp4' }, b: { graph: 'g', node: 'n' } },
    tracks: [
      { id: 'V', kind: 'video', clips: [{ ...clip, media: 'a', in: 0, out: 2 }, clip] },
      { id: 'V', kind: 'text', clips: [{ ...clip, text: 'a\nb', duration: 2 }] },
    ],
    markers: [{ at: 1, note: 'x' }],
  }
  /** Yields copies of the document. In each copy another value is replaced by a wrong one. */
  const spoilt = function* (value: unknown): Generator<unknown> {
    for (const other of [null, 'x', -1, {}, [null], [[]]]) yield other
    if (typeof value !== 'object' || !value) return
    for (const [name, part] of Object.entries(value))
      for (const other of spoilt(part)) {
        const copy = structuredClone(value)
        Reflect.set(copy, name, other)
        yield copy
      }
  }
  let shown = 0
  for (const document of spoilt(whole)) {
    const timeline: Timeline | null = readTimeline(JSON.stringify(document)).shown
    if (!timeline) continue
    shown += 1
    for (const { clip } of new PlacedClips().at(timeline, 1, 0))
      expect(['text' in clip ? clip.text : clip.media].map((name) => typeof name)).toEqual(['string'])
  }
  expect(shown).toBeGreaterThan(200)
})
