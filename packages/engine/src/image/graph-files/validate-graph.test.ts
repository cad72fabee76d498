/*
 * Checks the normal form that validateGraph returns and the exact fault it reports for a broken
 * graph. The tests pass their own list of models, so the expected messages do not depend on the
 * real ones. Cases are built by spreading small valid nodes and edges and changing the part under
 * test, and errorOf reduces the result to its fault.
 */
import { NODE_KIND_NAMES } from '@pelmoria/contract'
import { expect, it } from 'vitest'
import type { ModelAdapter } from '../flow/model-adapter'
import { validateGraph } from './validate-graph'

const model = (id: string, more: Partial<ModelAdapter> = {}): ModelAdapter => ({
  id,
  provider: 'test',
  label: id,
  edits: true,
  maxInputImages: 2,
  params: {},
  estimate: () => 0,
  call: async () => ({ images: [], costUsd: 0 }),
  ...more,
})
/**
 * Each later model differs from the first in one property: it takes no input images, runs on this
 * PC, or gives a video. The last is therefore missing from the models offered to a generate node.
 */
const models = [
  model('test/paint'),
  model('test/blind', { edits: false }),
  model('local/paint', { where: 'local' }),
  model('test/film', { output: 'video' }),
]
/**
 * The id is in lower case; a case below puts the whole string, prefix included, in upper case and
 * expects a refusal.
 */
const pc = 'pc:0b9d1c1e-1111-4222-8333-444455556666'

const prompt = { id: 'p', kind: 'prompt', params: { text: 'a cat' } }
const generate = { id: 'g', kind: 'generate', model: 'test/paint' }
const input = (id: string) => ({ id, kind: 'input', params: { path: 'a.png' } })
const output = { id: 'o', kind: 'output', params: { name: 'cat' } }
/**
 * The edges leave out `type`, which validateGraph fills in from the ports.
 */
const ask = { from: 'p', to: 'g', port: 'prompt' }
const picture = (from: string, to = 'g') => ({ from, to, port: 'image' })
const errorOf = (graph: unknown) => validateGraph(graph, models).error

it('stores the normal form, its keys in a fixed order', () => {
  // Everything here that is not in the normal form must vanish: unknown keys, a position whose x
  // is a string, a blank title. A `where` that is null or absent becomes "local" for these nodes.
  const raw = {
    edges: [{ port: 'prompt', to: 'g', from: 'p', note: 1 }, picture('g', 'o')],
    nodes: [
      { pos: { x: 1.5, y: -3, z: 1 }, ...prompt, color: 'red' },
      { ...generate, where: pc, pos: { x: '1', y: 2 } },
      { ...generate, id: 'l', model: 'local/paint', params: { prompt: 'x' }, where: null },
      output,
    ],
    title: ' ',
  }
  // Compared as text, because toEqual would ignore the order of the keys.
  expect(JSON.stringify(validateGraph(raw, models).graph)).toBe(
    JSON.stringify({
      nodes: [
        { id: 'p', kind: 'prompt', params: { text: 'a cat' }, where: 'local', pos: { x: 1.5, y: -3 } },
        { id: 'g', kind: 'generate', params: {}, where: pc, model: 'test/paint' },
        { id: 'l', kind: 'generate', params: { prompt: 'x' }, where: 'local', model: 'local/paint' },
        { id: 'o', kind: 'output', params: { name: 'cat' }, where: 'local' },
      ],
      edges: [
        { from: 'p', to: 'g', port: 'prompt', type: 'text' },
        { from: 'g', to: 'o', port: 'image', type: 'image' },
      ],
    }),
  )
  expect(validateGraph({ title: ' 고양이 ', nodes: [prompt] }, models).graph).toMatchObject({
    title: '고양이',
    edges: [],
  })
})

// Nodes given as 0 are invalid themselves, so these cases also show that the counts, the edges
// array and the title are checked before any single node. 121 and 401 are one above their limits.
// A model of null counts as given, even on a prompt node, while undefined counts as absent.
it.each([
  [[], 'the graph must be an object { title?, nodes, edges }'],
  [{ nodes: [] }, 'nodes must be a non-empty array'],
  [{ nodes: Array(121).fill(0) }, 'at most 120 nodes'],
  [{ nodes: [0], edges: null }, 'edges must be an array'],
  [{ nodes: [0], edges: Array(401).fill(0) }, 'at most 400 edges'],
  [{ nodes: [0], title: null }, 'title must be a string (≤ 120)'],
  [{ nodes: [prompt, 0] }, 'nodes[1] must be an object'],
  [{ nodes: [{ ...prompt, id: 'a b' }] }, 'nodes[0].id must match [A-Za-z0-9_-]{1,40}'],
  [{ nodes: [prompt, prompt] }, 'node id "p" is used twice'],
  [{ nodes: [{ ...prompt, params: null }] }, 'node "p": params must be an object'],
  [{ nodes: [{ ...prompt, params: {} }] }, 'node "p": params.text is required'],
  [{ nodes: [{ ...prompt, where: 'cloud' }] }, 'node "p": a prompt node runs where "local"'],
  [{ nodes: [{ ...prompt, model: null }] }, 'node "p": a prompt node takes no model'],
  [{ nodes: [{ ...generate, model: null }] }, 'node "g": model must be a "provider/model" string'],
  [
    { nodes: [{ ...generate, where: pc.toUpperCase() }] },
    'node "g": a generate node with this model runs where "cloud" or "pc:<id>" (another PC of yours, image_pcs)',
  ],
  [
    { nodes: [{ ...generate, model: undefined }] },
    'node "g": model must be one of test/paint, test/blind, local/paint',
  ],
  [
    { nodes: [{ ...generate, model: 'test/film' }] },
    'node "g": model must be one of test/paint, test/blind, local/paint',
  ],
  [{ nodes: [generate] }, 'node "g" needs an input on "prompt" (text)'],
])('refuses %j', (graph, error) => expect(errorOf(graph)).toBe(error))

it('lets one edge into a port that takes one value', () => {
  const nodes = [
    { id: 'v', kind: 'video_input', params: { path: 'a.mp4' } },
    { id: 't', kind: 'trim', params: { start: 1 } },
  ]
  const edge = { from: 'v', to: 't', port: 'video' }
  // One edge must pass first, so that the next fault can only come from the second.
  expect(errorOf({ nodes, edges: [edge] })).toBeUndefined()
  expect(errorOf({ nodes, edges: [edge, edge] })).toBe('t.video takes one input')
})

// Plain objects inherit "constructor", so a bare lookup in a table of kinds would find something.
it('takes no name of a built-in property for a kind', () => {
  expect(errorOf({ nodes: [{ ...prompt, kind: 'constructor' }] })).toBe(
    `node "p": unknown kind "constructor" (kinds: ${NODE_KIND_NAMES.join(', ')})`,
  )
})

it('gives a fault for whatever a file holds', () => {
  // Turning this object into text throws, since its toString is no function. The fault must still
  // come back as a value.
  expect(errorOf({ nodes: [{ ...prompt, kind: { toString: 1 } }] })).toEqual(expect.any(String))
})

// The nodes are the same in each case; only the edges vary. Two equal prompt edges raise no fault
// of their own: that case fails only at the unconnected output. In the later cases an edge into
// "o" rules out that fault, so the cycle or the image limit shows.
it.each([
  [[{ from: 'p', to: 'g' }], 'edges[0] must be { from, to, port, type }'],
  [[ask, { ...ask, from: 'x', to: 'y' }], 'edges[1]: no node "x"'],
  [[{ ...ask, to: 'y' }], 'edges[0]: no node "y"'],
  [[picture('o')], 'edges[0]: a output node has no output'],
  [
    [{ ...ask, port: 'toString' }],
    'edges[0]: a generate node has no input "toString" (inputs: prompt, image)',
  ],
  [[{ ...ask, to: 'i' }], 'edges[0]: a input node has no input "prompt" (inputs: none)'],
  [[{ ...ask, port: 'image' }], 'edges[0]: p gives text, g.image takes image'],
  [[{ ...ask, type: 'image' }], 'edges[0]: p gives text, g.prompt takes text'],
  [[ask, ask], 'node "o" needs an input on "image" (image)'],
  [[ask, picture('g'), picture('g', 'o')], 'the graph has a cycle'],
  [
    [ask, picture('i'), picture('i'), picture('i'), picture('i', 'o')],
    'node "g": test/paint takes at most 2 input images',
  ],
  [[ask, picture('i', 'b'), picture('i', 'o')], 'node "b": test/blind cannot take input images'],
])('refuses the edges %j', (edges, error) => {
  // Its prompt is a parameter, so this node needs no prompt edge and stays valid where a case
  // leaves it unconnected.
  const blind = { ...generate, id: 'b', model: 'test/blind', params: { prompt: 'x' } }
  expect(errorOf({ nodes: [prompt, generate, blind, input('i'), output], edges })).toBe(error)
})

it('refuses a graph that is too big or nested too deeply to be written', () => {
  // Nine texts of 32,000 characters make 288,000: no single text is refused, but the sum is.
  const many = Array.from({ length: 9 }, (_, i) => ({
    ...prompt,
    id: `p${i}`,
    params: { text: 'x'.repeat(32_000) },
  }))
  expect(errorOf({ nodes: many })).toBe('the graph is too big')
  // The brackets take only 40,000 characters, so here the depth is at fault and not the length.
  const crop = {
    id: 'c',
    kind: 'crop',
    params: { aspect: '1:1', x: JSON.parse(`${'['.repeat(20_000)}${']'.repeat(20_000)}`) },
  }
  expect(errorOf({ nodes: [input('i'), crop], edges: [picture('i', 'c')] })).toBe('the graph is too big')
})
