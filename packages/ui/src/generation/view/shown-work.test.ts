/*
 * Checks which graph shownWork puts on screen and which run supplies its pictures. The helpers
 * build only the fields that this choice reads.
 */
import type { FlowRun, GraphEntry, NodeKindName, RunStatus } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { shownWork } from './shown-work'

const graph = (name: string, updatedAt: number, kind: NodeKindName = 'adjust'): GraphEntry => ({
  name,
  graph: { nodes: [{ id: 'n', kind, where: 'local', params: {} }], edges: [] },
  updatedAt,
})
const run = (name: string, status: RunStatus, ...files: string[]) =>
  ({
    id: files.join(),
    graph: name,
    status,
    nodes: { n: { state: 'done', costUsd: 0, files } },
  }) as unknown as FlowRun
const listOf = (graphs: GraphEntry[], runs: FlowRun[] = []) => ({
  graphs,
  runs,
  results: [],
  available: true,
  loaded: true,
})

/**
 * B and C tie at 9 to test equal times, where the earlier entry wins. The card node makes FILM
 * count as a video graph.
 */
const A = graph('a', 1)
const B = graph('b', 9)
const C = graph('c', 9)
const FILM = graph('film', 2, 'card')

// In the second row the newest run belongs to a missing graph. Older runs are not consulted, so b
// wins by its time of 9 although a has run. In the sixth, the video app filters out the picked a.
test.each([
  ['image', listOf([A, B, C]), undefined, 'b'],
  ['image', listOf([A, B], [run('gone', 'done'), run('a', 'done')]), undefined, 'b'],
  ['image', listOf([A, B], [run('a', 'done')]), undefined, 'a'],
  ['image', listOf([A, B], [run('a', 'done')]), 'b', 'b'],
  ['image', listOf([A, B], [run('a', 'done')]), 'deleted', 'a'],
  ['video', listOf([A, B, FILM], [run('a', 'done')]), 'a', 'film'],
  ['video', listOf([A, B]), undefined, undefined],
] as const)('in the %s app, of %j with %s picked, %s shows', (app, list, picked, name) => {
  expect(shownWork(app, list, { picked }).name).toBe(name)
})

test('an unsaved copy stays on screen when its file has gone', () => {
  const draft = { name: 'gone', base: 1, graph: { nodes: [], edges: [] } }
  expect(shownWork('image', listOf([A]), { draft, picked: 'a' })).toMatchObject({
    name: 'gone',
    graph: draft.graph,
  })
})

test('the latest pictures are those of the last run that has ended, without its clips and sounds', () => {
  // Runs are listed newest first, so this is a's first ended run, and the later one with 5.png is
  // ignored. Of its four files only results/1.png counts as a result picture.
  const ended = run('a', 'failed', 'results/1.png', 'results/2.MOV', 'results/3.m4a', 'outputs/a/4.png')
  const { run: shown, latestPictures } = shownWork(
    'image',
    listOf(
      [A, B],
      [run('b', 'running'), run('a', 'running', 'results/0.png'), ended, run('a', 'done', 'results/5.png')],
    ),
    { picked: 'a' },
  )
  // The live run is still the one shown, while the pictures come from the failed run behind it.
  expect([shown?.status, latestPictures]).toEqual(['running', ['results/1.png']])
})
