import {
  checkTimeline,
  type FlowEdge,
  type FlowGraph,
  type FlowNode,
  type NodeKindName,
} from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { finalCut, timelineOf } from './final-cut'
import { fitToSources } from './fit-to-sources'
import { newTimelineName, timelineFromCut } from './new-timeline'

type Line = [
  id: string,
  kind: NodeKindName,
  params?: FlowNode['params'],
  from?: Record<string, string | string[]>,
]

const graphOf = (...lines: Line[]): FlowGraph => ({
  nodes: lines.map(([id, kind, params = {}]) => ({ id, kind, params, where: 'local' })),
  edges: lines.flatMap(([to, , , from = {}]) =>
    Object.entries(from).flatMap(([port, sources]) =>
      [sources].flat().map((source): FlowEdge => ({ from: source, to, port, type: 'video' })),
    ),
  ),
})

const shot = (id: string, duration: unknown): Line => [id, 'text_to_video', { duration }]

test('the film is the cut, from its clips to the sounds under it', () => {
  const graph = graphOf(
    shot('one', '2.25'),
    shot('two', 10),
    ['part', 'trim', { start: 2, seconds: 3 }, { video: 'two' }],
    ['song', 'music'],
    ['cut', 'concat', {}, { video: ['one', 'part', 'one'] }],
    ['near', 'add_audio', { offset: 1, volume: '0.5' }, { video: 'cut', audio: 'song' }],
    ['far', 'add_audio', {}, { video: 'near', audio: 'song' }],
    ['film', 'video_output', {}, { video: 'far' }],
  )
  expect(timelineOf(graph)).toEqual({
    clips: [
      { clip: 'one', start: 0, end: 2.25 },
      { clip: 'two', start: 2, end: 5 },
      { clip: 'one', start: 0, end: 2.25 },
    ],
    audio: [
      { sound: 'song', offset: 1, volume: 0.5 },
      { sound: 'song', offset: 0, volume: 1 },
    ],
  })
})

test('a join that goes on into something else is no cut; one that feeds nothing is', () => {
  const join: Line = ['cut', 'concat', {}, { video: 'one' }]
  expect(finalCut(graphOf(shot('one', 5), join))).toEqual({ concat: 'cut', audio: [] })
  expect(finalCut(graphOf(shot('one', 5), join, ['t', 'trim', {}, { video: 'cut' }]))).toBeUndefined()
})

test.each([
  ['uneven lengths', [2.25, 2.25, 2.25]],
  ['many short clips', Array.from({ length: 50 }, (_, i) => 0.11 + i / 97)],
])('a new timeline of %s is valid and has no gap', (_name, lengths) => {
  let at = 0
  const clips = lengths.map((end, i) => {
    const clip = { clip: `n${i}`, start: 0, end, at }
    at += end
    return clip
  })
  const beds = [0, 1].map((offset) => ({ sound: 'song', offset, volume: 1 }))
  const timeline = timelineFromCut({ clips, audio: beds }, '영화')
  const { errors, spans } = checkTimeline(timeline)
  expect(errors).toEqual([])
  const film = spans.filter(({ track }) => track === 'V1')
  expect(film.slice(1).every(({ start }, i) => start === film[i]?.end)).toBe(true)
  expect(spans.filter(({ track }) => track !== 'V1').map(({ track, end }) => [track, end])).toEqual([
    ['A1', film.at(-1)?.end],
    ['A2', film.at(-1)?.end],
  ])
})

test('a trim that starts beyond the assumed length still shows something', () => {
  const graph = graphOf(
    ['file', 'video_input', { path: 'clips/a.mp4' }],
    ['part', 'trim', { start: 7 }, { video: 'file' }],
    ['cut', 'concat', {}, { video: 'part' }],
  )
  const cut = timelineOf(graph)
  expect(cut?.clips).toEqual([{ clip: 'file', start: 7, end: 12 }])
  // A node that brings in a file makes no result that the timeline could name.
  expect(cut && timelineFromCut(cut, 'g')?.media).toEqual({ file: { file: 'clips/a.mp4' } })
})

test('clips end where their sources end, and still follow one another', () => {
  const clips = ['a', 'b', 'c'].map((clip, i) => ({ clip, start: i, end: 5 }))
  const timeline = timelineFromCut({ clips, audio: [{ sound: 'song', offset: 1, volume: 1 }] }, 'g')
  if (!timeline) throw new Error('no timeline')
  const source = (seconds: number | null) => ({ kind: 'video' as const, seconds, audio: true })
  const long = { a: source(5.01), b: source(4.999), c: source(null), song: source(60) }
  expect(fitToSources(timeline, long)).toBe(timeline)
  const fitted = fitToSources(timeline, { ...long, a: source(4.51), b: source(0.5), song: source(3) })
  expect(
    fitted.tracks.map((track) => track.clips.map((clip) => [clip.at, 'out' in clip && clip.out])),
  ).toEqual([
    [
      [0, 4.5],
      [4.5, 5], // begins beyond its source, which the editor then tells
      [8.5, 5],
    ],
    [[1, 3]],
  ])
  const shorter = fitToSources(timeline, { ...long, a: source(4.5) })
  expect(shorter.tracks[1]?.clips).toMatchObject([{ at: 1, out: 10.5 }]) // 11 before
})

test('a sound that would begin after the shortened film goes', () => {
  const cut = {
    clips: [{ clip: 'a', start: 0, end: 5 }],
    audio: [{ sound: 'b', offset: 4, volume: 1 }],
  }
  const timeline = timelineFromCut(cut, 'g')
  const fitted = timeline && fitToSources(timeline, { a: { kind: 'video', seconds: 3 } })
  expect(checkTimeline(fitted)).toMatchObject({ errors: [], seconds: 3 })
})

test('a node id that cannot name a medium makes no timeline', () => {
  expect(timelineFromCut({ clips: [{ clip: 'x'.repeat(41), start: 0, end: 1 }], audio: [] }, 'g')).toBeNull()
})

test.each([
  ['Trip', ['trip.json'], 'Trip-2.json'],
  ['../..', ['timeline.json'], 'timeline-2.json'],
  ['광고 1', [], '광고 1.json'],
])('a timeline of %s beside %j is named %s', (graph, taken, name) => {
  expect(newTimelineName(graph, taken)).toBe(name)
})
