/*
 * Checks the real catalog's file counts and byte totals, and that its models are known to graphs
 * without a runtime.
 */
import { expect, test } from 'vitest'
import { validateGraph } from '../graph-files/validate-graph'
import { KNOWN_MODELS } from '../models/model-list'
import { bytesOf, LOCAL_MODELS } from './catalog'

// The totals are exact sums of the listed sizes, so a lost file or a mistyped size shows up here.
test('the catalog lists every file of the three models', () => {
  expect(LOCAL_MODELS.map((model) => [model.id, model.files.length, bytesOf(model)])).toEqual([
    ['local/flux-schnell', 23, 33_725_923_002],
    ['local/z-image-turbo', 19, 32_848_305_533],
    ['local/sd15', 12, 2_134_194_125],
  ])
})

test('a graph may name a local model on a PC without a runtime, where its call says what is missing', async () => {
  const node = { id: 'a', kind: 'generate', model: 'local/sd15', params: { prompt: '고양이' } }
  expect(validateGraph({ nodes: [node] })).toMatchObject({ graph: { nodes: [{ where: 'local' }] } })
  const model = KNOWN_MODELS.find(({ id }) => id === 'local/sd15')
  const request = { prompt: '', images: [], params: {} }
  const context = { key: '', fetch, signal: new AbortController().signal }
  // The known adapters are built without a runtime, so naming the model is valid and only the call
  // fails.
  await expect(model?.call(request, context)).rejects.toThrow('로컬 GPU 워커가 설치되어 있지 않아요')
})
