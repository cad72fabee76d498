/*
 * Passes two pictures on the `image` port to `oneNodeGraph` and compares the paths left in the
 * graph: outpaint keeps only the first, generate keeps both.
 */
import { expect, test } from 'vitest'
import { FLOW_MODELS } from '../models/model-list'
import { oneNodeGraph } from './one-node-graph'
import type { PcJobRequest } from './wire-records'

const PICTURES = ['a', 'b'].map((name) => ({ mediaType: 'image/png', path: `/jobs/inputs/${name}.png` }))

test.each([
  ['outpaint', { aspect: '16:9' }, ['inputs/a.png']],
  ['generate', { prompt: 'a cup' }, ['inputs/a.png', 'inputs/b.png']],
])('%s gets as many of the pictures that arrived as it uses', (kind, params, used) => {
  const request = {
    node: { id: 'cup', kind, model: 'openai/gpt-image-1-mini', params },
    inputs: { image: PICTURES },
  } as unknown as PcJobRequest<(typeof PICTURES)[number]>
  const { nodes } = oneNodeGraph(request, { dir: '/jobs', models: FLOW_MODELS })
  // The requested node has no path of its own, so only input nodes count.
  expect(nodes.flatMap(({ params: { path } }) => path ?? [])).toEqual(used)
})
