import { describe, expect, test } from 'vitest'
import { FakeClock } from '../../../testing/fake-clock'
import { tempDb } from '../../../testing/temp-db'
import { createCore } from '../../core'
import { roundUsd } from '../flow/usd'
import { ImageSpend } from './image-spend'

const open = (now = new Date(2026, 0, 5, 12).getTime()) => {
  const clock = new FakeClock(now)
  const core = createCore({ db: tempDb(), dataDir: '', pcId: 'pc', clock, emit: () => {} })
  return { clock, core, spend: new ImageSpend(core) }
}

const book = (spend: ImageSpend, usd: number, origin: 'here' | 'remote' = 'here') =>
  spend.record({ sessionKey: origin === 'here' ? 'a' : null, runId: 'r', nodeId: 'n', usd })

test('a day ends at local midnight, a conversation’s sum does not', () => {
  const { clock, spend } = open(new Date(2026, 0, 5, 23, 59).getTime())
  book(spend, 0.25)
  book(spend, 0.5, 'remote')
  for (const usd of [0, -1, Number.POSITIVE_INFINITY, Number.NaN]) book(spend, usd)
  expect([spend.today(), spend.today('remote'), spend.conversation('a')]).toEqual([0.75, 0.5, 0.25])

  clock.sleep(60_000)
  book(spend, 0.1)
  expect([spend.today(), spend.conversation('a')]).toEqual([0.1, 0.35])
})

test('the same cost of the same node counts once', () => {
  const { spend } = open()
  for (const usd of [0.25, 0.5, 0.25]) book(spend, usd)
  expect(spend.today()).toBe(0.75)
})

test('what a full disk cannot store counts at once, and only once', async () => {
  const { clock, core, spend } = open()
  core.db.pragma('max_page_count = 1')
  const runId = 'r'.repeat(10_000)
  spend.record({ sessionKey: 'a', runId, nodeId: 'n', usd: 0.25 })
  const stored = () => core.db.prepare('SELECT count(*) FROM image_spend').pluck().get()
  const sums = () => [spend.today(), spend.today('remote'), spend.conversation('a'), spend.conversation('b')]
  expect([stored(), sums()]).toEqual([0, [0.25, 0, 0.25, 0]])

  core.db.pragma('max_page_count = 1000000')
  await clock.advance(2000)
  expect([stored(), sums()]).toEqual([1, [0.25, 0, 0.25, 0]])
})

describe('what a run was promised', () => {
  const run = { runId: 'r', sessionKey: 'a' }
  const step = (nodeId: string) => ({ ...run, nodeId })
  const promised = () => {
    const opened = open()
    const { spend } = opened
    spend.reserve(run, [
      { nodeId: 'p', usd: 0.1 },
      { nodeId: 'q', usd: 0.2 },
      { nodeId: 'clip', usd: 0.8 },
    ])
    /** Booked today, and everything that counts towards the limits of the day and of the conversation. */
    const sums = () => [spend.today(), spend.todayWith([]), spend.conversationWith([], 'a')].map(roundUsd)
    return { ...opened, sums }
  }

  test('counts until its cost is known, and what has not begun is free again at the end', () => {
    const { spend, clock, sums } = promised()
    expect(sums()).toEqual([0, 1.1, 1.1])
    spend.begin(step('p'))
    spend.recordOrder(step('clip'), 'K', 0.84)
    clock.sleep(24 * 60 * 60_000) // a promise counts until it is released, whatever the day
    spend.record({ ...step('p'), usd: 0.04 })
    expect(sums()).toEqual([0.04, 1.08, 1.08])
    spend.release('r')
    expect(sums()).toEqual([0.04, 0.88, 0.88])
    expect(spend.recordClip('K')).toEqual({ runId: 'r', nodeId: 'clip', usd: 0.84 })
    expect([spend.recordClip('K'), sums()]).toEqual([undefined, [0.88, 0.88, 0.88]])
  })

  test('is settled by the next start: what had begun has cost its estimate, unless its clip is waited for', () => {
    const { core, spend, sums } = promised()
    spend.begin(step('p'))
    spend.recordOrder(step('clip'), 'K', 0.84)
    const old = { runId: 'old', nodeId: 'n', sessionKey: 'a', clip: 'L', usd: 0.5, orderedAt: 0 }
    new ImageSpend(core).closeInterruptedSteps([{ ...old, ...step('clip'), clip: 'K' }, old])
    expect(sums()).toEqual([0.1, 1.44, 1.44])
  })

  test('goes along with a history that is put aside', () => {
    const { core, spend } = promised()
    core.db.exec(`UPDATE image_spend SET session_key = 'archive' WHERE session_key = 'a'`)
    spend.record({ ...step('p'), usd: 0.1 })
    spend.recordOrder(step('clip'), 'K', 0.8)
    spend.recordClip('K')
    expect([spend.conversationWith([], 'a'), spend.conversation('archive')]).toEqual([0, 0.9])
  })

  test('counts on a full disk, too', async () => {
    const { clock, core, spend, sums } = promised()
    core.db.pragma('max_page_count = 1')
    const filler = 'r'.repeat(10_000)
    spend.reserve({ runId: filler, sessionKey: 'a' }, [{ nodeId: 'p', usd: 1 }])
    spend.record({ ...step('p'), usd: 0.05 })
    expect(sums()).toEqual([0.05, 2.05, 2.05])
    core.db.pragma('max_page_count = 1000000')
    await clock.advance(2000)
    expect(sums()).toEqual([0.05, 2.05, 2.05])
  })
})

const DEFAULTS = { dailyCapUsd: 5, conversationCapUsd: 10, remote: { accept: true, autoUsd: 0 } }

test('limits are kept in cents, and only what is named changes', () => {
  const { spend } = open()
  expect(spend.settings()).toEqual(DEFAULTS)
  spend.setSettings({ dailyCapUsd: 7.456 })
  expect(spend.setSettings({ remote: { accept: false } })).toEqual({
    ...DEFAULTS,
    dailyCapUsd: 7.46,
    remote: { accept: false, autoUsd: 0 },
  })
  for (const dailyCapUsd of [10_000.01, -1, '5', null]) {
    expect(() => spend.setSettings({ dailyCapUsd: dailyCapUsd as number })).toThrow('$0–$10000')
  }
  expect(() => spend.setSettings({ remote: { accept: 'yes' as never } })).toThrow('accept must be')
  expect(spend.settings().dailyCapUsd).toBe(7.46)
})

test.each(['null', 'no JSON', '{"dailyCapUsd":"9","remote":[]}'])(
  'the stored settings %s read as the defaults',
  (stored) => {
    const { core, spend } = open()
    core.settings.set('image.settings', stored)
    expect(spend.settings()).toEqual(DEFAULTS)
  },
)
