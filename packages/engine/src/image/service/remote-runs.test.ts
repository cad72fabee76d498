import { expect, test } from 'vitest'
import { openImageService, paint } from '../../../testing/image-service'
import type { OfferedNode } from './remote-runs'

const offer = (given: Partial<OfferedNode> = {}): OfferedNode => ({
  ...{ from: { name: '집' }, request: { graph: 'ad', node: paint('p') }, usd: 0.4, reservedUsd: 0 },
  ...{ summary: '집에서', signal: new AbortController().signal },
  ...given,
})

test.each<[string, { accept?: boolean; autoUsd?: number }, Partial<OfferedNode>, string | RegExp]>([
  ['none are accepted', { accept: false }, { usd: 0 }, 'declined'],
  ['it is free', {}, { usd: 0 }, 'run'],
  ['it costs something', {}, {}, '집에서'],
  ['the allowance covers it', { autoUsd: 1 }, { reservedUsd: 0.5 }, 'run'],
  ['the allowance is promised to others', { autoUsd: 1 }, { reservedUsd: 0.7 }, '집에서'],
  ['it would pass the day’s limit', { autoUsd: 100 }, { usd: 5 }, /^집에서 · 하루 한도 \$5\.00/],
  ['a model must be fetched first', { autoUsd: 1 }, { usd: 0, downloadBytes: 7 }, '집에서'],
])('another PC’s node, when %s', async (_, remote, offered, outcome) => {
  const { service, asked } = openImageService()
  service.deps.spend.setSettings({ remote })
  service.deps.spend.record({ sessionKey: null, runId: 'job', nodeId: 'n', usd: 0.05, origin: 'remote' })
  const decided = service.remoteDecide(offer(offered))
  if (asked[0]) {
    expect(asked[0].summary).toMatch(outcome)
    asked[0].answer(true)
    expect(await decided).toBe('run')
  } else expect(await decided).toBe(outcome)
})

test('a question is taken back when the other PC gives up', async () => {
  const { service, asked } = openImageService()
  const gone = new AbortController()
  const decided = service.remoteDecide(offer({ signal: gone.signal }))
  expect(asked).toHaveLength(1)
  gone.abort()
  expect(await decided).toBe('declined')
  expect(await service.remoteDecide(offer({ signal: gone.signal }))).toBe('declined')
  expect(asked).toHaveLength(1)
})
