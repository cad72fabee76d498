/*
 * Checks which models a node is offered, how a model's line reads, and what a node keeps when its
 * model changes. The tests share four small models that differ in output, place, editing and key.
 */
import type { FlowNode, ImageModelView } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { modelLine, modelsFor, withModel } from './model-choice'

/**
 * Without an `output` the model counts as one for pictures. `more` is spread last, so it overrides
 * the defaults.
 */
const model = (id: string, more: Partial<ImageModelView> = {}): ImageModelView => ({
  id,
  provider: 'openai',
  label: id,
  edits: true,
  params: { quality: { type: 'enum', values: ['low'], default: 'low' } },
  defaultUsd: 0.0035,
  keySet: true,
  ...more,
})
const MODELS = [
  model('edit'),
  model('draw', { edits: false, where: 'local' }),
  model('film', { output: 'video', videoNodes: ['text_to_video'] }),
  model('voice', { output: 'audio', audioNodes: ['text_to_speech'], keySet: false }),
]

// "draw" cannot edit, so only "generate" gets it. "film" lists just "text_to_video", which leaves
// "video_edit" without a model.
test.each([
  ['generate', 'edit draw'],
  ['inpaint', 'edit'],
  ['text_to_video', 'film'],
  ['video_edit', ''],
  ['text_to_speech', 'voice'],
] as const)('a node of kind %s is offered: %s', (kind, offered) => {
  expect(
    modelsFor(kind, MODELS)
      .map(({ id }) => id)
      .join(' '),
  ).toBe(offered)
})

test('a model is offered with its price', () => {
  // 0.0035 is below a cent and so has four decimals. The local model reads as free although it has
  // a price.
  expect(MODELS.map(modelLine)).toEqual([
    'edit · $0.0035/장',
    'draw · 무료 · 이 PC GPU',
    'film · $0.0035/개',
    'voice · $0.0035/번 · 키 없음',
  ])
})

test.each([
  ['cloud', 'draw', 'local'],
  ['local', 'unknown', 'cloud'],
  ['pc:abc', 'draw', 'pc:abc'],
])('a node on %s that gets the model %s then runs on %s, with its own parameters', (where, id, then) => {
  const own = { prompt: 'a', feather: 3, aspect: '1:1' }
  // "size" belongs neither to the kind nor to a model here, so it goes in each case.
  const node: FlowNode = { id: 'n', kind: 'outpaint', where, params: { ...own, quality: 'low', size: 'old' } }
  const changed = withModel(node, id, MODELS)
  expect(changed).toMatchObject({ model: id, where: then })
  expect(changed.params).toEqual(id === 'unknown' ? own : { ...own, quality: 'low' })
})
