/*
 * Checks when a node from another PC runs unasked, when a card asks the person, and when it is
 * declined. The tests use the service with a real spending state and answer the recorded cards in
 * `asked` by hand.
 */
import { expect, test, vi } from 'vitest'
import { openImageService, paint } from '../../../testing/image-service'
import type { OfferedNode } from './remote-runs'

/**
 * The steps follow from the price: 0 gives none, as for a free node, and 0.4 gives one. `given` is
 * spread last and so replaces any default.
 */
const offer = (given: Partial<OfferedNode> & { usd?: number } = {}): OfferedNode => {
  const { usd = 0.4 } = given
  return {
    ...{ job: 'job', from: { name: '집' }, request: { graph: 'ad', node: paint('p') }, usd },
    ...{ steps: usd > 0 ? [{ nodeId: 'node', usd }] : [], summary: '집에서' },
    signal: new AbortController().signal,
    ...given,
  }
}

// Each case starts with $0.55 already counted for other PCs. With an allowance of $1, 0.45 just
// fits (1.00) and 0.46 does not (1.01). A price of 5 makes 5.55, above the day's limit of 5.
test.each<[string, { accept?: boolean; autoUsd?: number }, Partial<OfferedNode>, string | RegExp]>([
  ['none are accepted', { accept: false }, { usd: 0 }, 'declined'],
  ['it is free', {}, { usd: 0 }, 'run'],
  ['it costs something', {}, {}, '집에서'],
  ['the allowance covers it', { autoUsd: 1 }, { usd: 0.45 }, 'run'],
  ['the allowance is promised to others', { autoUsd: 1 }, { usd: 0.46 }, '집에서'],
  ['it would pass the day’s limit', { autoUsd: 100 }, { usd: 5 }, /^집에서 · 하루 한도 \$5\.00/],
  ['a model must be fetched first', { autoUsd: 1 }, { usd: 0, downloadBytes: 7 }, '집에서'],
])('another PC’s node, when %s', async (_, remote, offered, outcome) => {
  const { service, asked } = openImageService()
  const { spend } = service.deps
  spend.setSettings({ remote })
  spend.record({ sessionKey: null, runId: 'earlier', nodeId: 'n', usd: 0.05 })
  spend.reserve({ sessionKey: null, runId: 'other' }, [{ nodeId: 'n', usd: 0.5 }])
  const decided = service.remoteDecide(offer(offered))
  // The card is there at once, because the decision runs synchronously up to its first wait.
  if (asked[0]) {
    expect(asked[0].summary).toMatch(outcome)
    asked[0].answer(true)
    expect(await decided).toBe('run')
  } else expect(await decided).toBe(outcome)
  // A node that runs has its price reserved on top of the 0.55, and a declined one adds nothing.
  const promisedUsd = (await decided) === 'run' ? (offered.usd ?? 0.4) : 0
  expect(spend.todayWith([], 'remote')).toBeCloseTo(0.55 + promisedUsd)
})

test('a card that was agreed to comes again when other runs have used up the day’s limit meanwhile', async () => {
  const { service, asked } = openImageService()
  const { spend } = service.deps
  const decided = service.remoteDecide(offer())
  // The first card named no limit, as 0.4 was below 5. With 4.9 reserved it would be 5.3, so the
  // agreement no longer suffices.
  spend.reserve({ sessionKey: 'a', runId: 'other' }, [{ nodeId: 'n', usd: 4.9 }])
  asked[0]?.answer(true)
  await vi.waitFor(() => expect(asked).toHaveLength(2))
  expect(asked[1]?.summary).toBe('집에서 · 하루 한도 $5.00를 넘어요 (오늘 $0.00 씀)')
  asked[1]?.answer(true)
  expect(await decided).toBe('run')
})

test('a question is taken back when the other PC gives up', async () => {
  const { service, asked } = openImageService()
  const gone = new AbortController()
  const decided = service.remoteDecide(offer({ signal: gone.signal }))
  expect(asked).toHaveLength(1)
  gone.abort()
  expect(await decided).toBe('declined')
  // The signal has already been aborted, so the node is declined before a second card opens.
  expect(await service.remoteDecide(offer({ signal: gone.signal }))).toBe('declined')
  expect(asked).toHaveLength(1)
})
