import path from 'node:path'
import { createImageProviders } from '@pelmoria/stand-ins/image-providers'
import type { Answer } from '@pelmoria/stand-ins/model'
import { expect, test, vi } from 'vitest'
import { openEngine } from '../../testing/open-engine'
import { realClaude } from '../../testing/real-claude'
import { testSealer } from '../../testing/test-sealer'
import { safeStorageVault } from '../vault'

const TOOL = 'mcp__pelmoria-image__image_'
const graph = {
  nodes: [
    { id: 'words', kind: 'prompt', params: { text: 'a glass of strawberry latte' } },
    { id: 'photo', kind: 'generate', model: 'openai/gpt-image-1-mini', params: { quality: 'low' } },
    { id: 'save', kind: 'output', params: { name: 'latte' } },
  ],
  edges: [
    { from: 'words', to: 'photo', port: 'prompt' },
    { from: 'photo', to: 'save', port: 'image' },
  ],
}

test('the real agent builds a graph, runs it at the price that the person approved, and sees the picture', async () => {
  const heard: string[] = []
  const calls: Answer[] = [
    { tool: `${TOOL}models`, input: {} },
    { tool: `${TOOL}graph_create`, input: { name: 'latte', graph } },
    { tool: `${TOOL}run`, input: { name: 'latte' } },
    { tool: `${TOOL}results`, input: { name: 'latte', wait_seconds: 60 } },
    '만들었어요',
  ]
  const { root, model, startChild } = await realClaude(({ results }): Answer => {
    heard.splice(0, heard.length, ...results)
    return calls[results.length] ?? 'too many calls'
  })
  const { fetch: imageFetch, requests } = createImageProviders()
  const imageKeys = safeStorageVault(path.join(root, 'image-keys.json'), testSealer())
  imageKeys.set('openai', 'sk-1')
  const { call, onEvent } = openEngine(root, { startChild, imageFetch, imageKeys })
  const cards: string[] = []
  onEvent((event) => {
    if (event.type !== 'approval.requested') return
    cards.push(event.approval.summary)
    expect(requests).toEqual([])
    void call('approval.decide', { id: event.approval.id, decision: 'approve' })
  })
  await call('approval.setMode', { mode: 'ask' })
  const { key: sessionKey } = await call('zun.history', {})
  await call('zun.send', { text: '딸기 라테 사진을 만들어 줘' })
  await vi.waitFor(async () => {
    expect((await call('zun.history', {})).messages.at(-1)?.text).toBe('만들었어요')
  }, 50_000)

  expect(cards).toEqual(['이미지 실행 · latte · 모델 호출 1번 · 예상 $0.005'])
  expect(heard[1]).toContain('A run now would call models 1 time(s), estimated $0.005.')
  expect(heard[3]).toMatch(
    /^run \w+ of "latte": done · cost \$0\.005 .*\n- words: done\n- photo: done \$0\.005\n/,
  )
  expect(JSON.stringify(model.requests.at(-1))).toContain('"media_type":"image/jpeg"')
  expect(requests).toHaveLength(1)
  expect(JSON.stringify(model.requests[0])).toContain('pelmoria:imagepelmoria')
  const { runs, results } = await call('image.list', { sessionKey })
  expect(runs).toMatchObject([{ status: 'done', by: 'ai', costUsd: 0.005 }])
  expect(results).toHaveLength(1)
})
