/*
 * Checks which generated results `unusedResults` still offers for a timeline that already names
 * one of them.
 */
import type { Timeline } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { unusedResults } from './unused-results'

test('each clip and sound that the timeline does not name is offered once', () => {
  const result = (nodeId: string, file: string) => ({
    file,
    graph: 'g',
    nodeId,
    runId: 'r',
    preview: null,
    at: 1,
  })
  // In order: `used` is already in the timeline, `2.MP4` passes despite its capitals, `3.mp4`
  // repeats the node `new`, the sound passes, and the picture is neither clip nor sound.
  const results = [
    result('used', 'results/1.mp4'),
    result('new', 'results/2.MP4'),
    result('new', 'results/3.mp4'),
    result('song', 'results/4.wav'),
    result('picture', 'results/5.png'),
  ]
  // Medium `b` is a plain file without a graph, so it rules out no result.
  const timeline = { media: { a: { graph: 'g', node: 'used' }, b: { file: 'b.mp4' } } } as unknown as Timeline
  expect(unusedResults(timeline, results).map(({ file }) => file)).toEqual(['results/2.MP4', 'results/4.wav'])
})
