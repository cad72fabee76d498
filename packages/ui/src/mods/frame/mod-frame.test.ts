/*
 * Tests the rules around a mod's frame without rendering one: which messages are accepted, how
 * often a toast may appear and when data is loaded. The loading tests use fake timers and a client
 * whose answers are held until the test releases them, so the order of answers can be chosen.
 */
import type { ModDataKind } from '@pelmoria/contract'
import { expect, onTestFinished, test, vi } from 'vitest'
import { heldClient } from '../../../testing/held-client'
import { followModData } from './follow-mod-data'
import { readModMessage } from './mod-message'
import { notifyAllowed } from './notify-spacing'

const read = (message: object) => readModMessage({ source: 'pelmoria-mod', ...message })

test.for<[string, unknown, string | undefined]>([
  ['send', '  ', undefined],
  ['send', 7, undefined],
  ['send', ` ${'a'.repeat(2500)}`, 'a'.repeat(2000)],
  ['notify', '\u200b\u2800', undefined],
  ['notify', 'a\u202e\n b', 'a b'],
  ['notify', '😀'.repeat(100), `${'😀'.repeat(79)}…`],
])('the text of a message %#', ([type, text, shown]) => {
  // An undefined `shown` makes the whole expectation undefined, which means that the message is
  // refused.
  expect(read({ type, text })).toEqual(shown && { type, text: shown })
})

test('a mod can ask for documents and web pages only', () => {
  const open = (target: string) => read({ type: 'open', target })
  expect(open('.pelmoria/docs/우리 계획.md')).toMatchObject({ target: { kind: 'doc', name: '우리 계획.md' } })
  expect(open(' HTTPS://a.example/b.md')).toMatchObject({
    target: { kind: 'url', url: 'HTTPS://a.example/b.md' },
  })
  // Covers parent paths, other folders and file types, other schemes, a space in the address and a
  // missing host. `a..md` fits the name pattern and is refused only for its two dots.
  const refused = [
    '../a.md',
    'docs/a.md',
    'a..md',
    'a.txt',
    'javascript:1',
    'https://a b',
    'https:///a',
    'file://a',
  ]
  expect(refused.filter(open)).toEqual([])
  expect(readModMessage({ source: 'pelmoria-ui', type: 'ready' })).toBeUndefined()
})

test('each mod of a conversation raises one toast in 30 seconds', () => {
  // The limit includes its end: 29,999 ms after the first toast is too early and 30,000 ms is
  // enough.
  expect([0, 29_999, 30_000].map((now) => notifyAllowed('s1', 'a', now))).toEqual([true, false, true])
  expect([notifyAllowed('s2', 'a', 30_001), notifyAllowed('s1', 'b', 30_001)]).toEqual([true, true])
})

const follow = (kinds: ModDataKind[]) => {
  // The clock starts 10 seconds before a full minute, so the first minute timer is due after
  // 10,050 ms.
  vi.useFakeTimers({ now: 50_000 })
  onTestFinished(() => void vi.useRealTimers())
  const held = heldClient()
  const onData = vi.fn()
  return { ...held, onData, stop: followModData(held.client, { sessionKey: 's1', id: 'a', kinds }, onData) }
}

test('a burst of events gives one load, and a slow answer does not replace a newer one', async () => {
  const { calls, tell, onData } = follow(['turns'])
  // Ten events 29 ms apart take 290 ms. The next 10 ms complete the 300 ms counted from the first
  // event, so later events must not restart the wait.
  for (let n = 0; n < 10; n++) {
    tell({ type: 'turn.activity', sessionKey: 's1', text: '' })
    vi.advanceTimersByTime(29)
  }
  expect(calls).toHaveLength(1)
  vi.advanceTimersByTime(10)
  expect(calls).toHaveLength(2)

  // The second call is answered first, so the late answer to the first one must be dropped.
  calls[1]?.answer({ data: 'new' })
  calls[0]?.answer({ data: 'old' })
  tell({ type: 'turn.started', sessionKey: 'other' })
  // Two minutes pass without a load, because the event belongs to another conversation and `turns`
  // is not a kind that ages.
  await vi.advanceTimersByTimeAsync(120_000)
  expect([calls.length, onData.mock.calls]).toEqual([2, [['new']]])
})

test('the clock is loaded just past each minute, until the frame goes', () => {
  const { calls, stop } = follow(['clock'])
  const callsAfter = (ms: number) => vi.advanceTimersByTime(ms) && calls.length
  // Nothing is due at 10,049 ms, one more millisecond gives the second load, and the third follows
  // a minute later.
  expect([10_049, 1, 60_000].map(callsAfter)).toEqual([1, 2, 3])
  stop()
  expect(callsAfter(120_000)).toBe(3)
})
