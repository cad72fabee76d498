/*
 * Checks how looks at the AI programs are shared, reused, timed out and stopped, with a fake clock
 * in place of real waiting. `open` collects every probe as a pending entry in `looks`, which a
 * test answers or fails when it wants. `advance(0)` lets started work proceed without moving the
 * time.
 */
import type { ProviderState } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { FakeClock } from '../../../testing/fake-clock'
import { type ProbedId, providerStatus } from './provider-status'

const open = () => {
  const clock = new FakeClock()
  const looks: { id: ProbedId; answer(state: Partial<ProviderState>): void; fail(error: Error): void }[] = []
  const status = providerStatus({
    clock,
    probe: (id) =>
      new Promise((resolve, reject) => {
        const ready: ProviderState = { id, state: 'ready', version: '1.0.0', note: null }
        looks.push({ id, answer: (state) => resolve({ ...ready, ...state }), fail: reject })
      }),
  })
  // Answers every look so far. A promise settles once, so looks that were answered earlier keep
  // their first result.
  const answerAll = (state: Partial<ProviderState> = {}) => {
    for (const look of looks) look.answer(state)
  }
  return { clock, looks, status, answerAll }
}

const states = (list: ProviderState[]) => list.map(({ id, state }) => `${id} ${state}`)

test('everyone who asks within a minute shares one look', async () => {
  const { clock, looks, status, answerAll } = open()
  // The second call asks for a refresh, yet joins the look that is already running.
  const both = Promise.all([status.all(), status.all(true)])
  await clock.advance(0)
  // Claude is listed as ready without being probed, so one round adds two looks.
  expect(looks.map(({ id }) => id)).toEqual(['codex', 'gemini'])
  expect(status.peek()).toBeNull()
  answerAll()
  const [first, second] = await both
  expect(states(first)).toEqual(['claude ready', 'codex ready', 'gemini ready'])
  expect(second).toBe(first)

  await clock.advance(59_000)
  expect(await status.all()).toBe(first)
  // The result is now 60 seconds old, which starts a second round: four looks. Until that is
  // answered, `peek` still gives the old list.
  await clock.advance(1000)
  void status.all()
  expect(looks).toHaveLength(4)
  expect(status.peek()).toBe(first)
  answerAll()
  await clock.advance(0)
  // The last result now seems to come from the future. It must not count as fresh for an hour, so
  // a third round starts.
  clock.sleep(-3_600_000) // the PC's clock was set back
  void status.all()
  expect(looks).toHaveLength(6)
})

test('a program that hangs or fails leaves its AI unknown, which nobody is kept from choosing', async () => {
  const { clock, looks, status } = open()
  const asked = status.all()
  await clock.advance(0)
  looks[1]?.fail(new Error('no stdio'))
  // Codex was never answered, so it is given up after ten seconds. No timer may remain afterwards.
  await clock.advance(10_000)
  expect(states(await asked)).toEqual(['claude ready', 'codex unknown', 'gemini unknown'])
  expect(clock.waiting).toBe(0)
  expect(await status.blocked('codex')).toBeNull()
  expect(looks).toHaveLength(2)
})

test('a look that began before a change answers its callers and is not used again', async () => {
  const { clock, looks, status, answerAll } = open()
  const before = status.all()
  await clock.advance(0)
  status.forget()
  const after = status.all()
  await clock.advance(0)
  expect(looks).toHaveLength(4)
  // The newer round finishes first. The older one then answers "login", which reaches its own
  // caller but must not replace the newer result.
  for (const look of looks.slice(2)) look.answer({ state: 'ready' })
  expect(states(await after)).toContain('gemini ready')
  answerAll({ state: 'login' })
  expect(states(await before)).toContain('gemini login')
  expect(await status.all()).toBe(await after)
})

test('tells why an AI cannot be chosen, by a look that is not older than five seconds', async () => {
  const { clock, looks, status, answerAll } = open()
  expect(await status.blocked('claude')).toBeNull()
  expect(looks).toEqual([])

  const blocked = status.blocked('gemini')
  await clock.advance(0)
  answerAll({ state: 'login', note: 'sign in first' })
  expect(await blocked).toBe('sign in first')
  await clock.advance(4000)
  // One look covers both programs, so the answer from four seconds ago also serves Codex.
  expect(await status.blocked('codex')).toBe('sign in first')
  expect(looks).toHaveLength(2)

  // At five seconds the result is too old for this question, though `all` would still reuse it.
  // The new answer has no note, so a general text is given.
  await clock.advance(1000)
  const later = status.blocked('codex')
  await clock.advance(0)
  answerAll({ state: 'old' })
  expect(await later).toBe('이 버전에서는 아직 쓸 수 없어요')
})

test('whoever stops it waits until the programs are gone', async () => {
  const clock = new FakeClock()
  let cleaned = 0
  const status = providerStatus({
    clock,
    probe: (_id, stopped) =>
      new Promise((_, reject) => {
        // Each program takes 100 ms to end after the abort. `stop` must wait for both, and the
        // interrupted caller still gets a list, with "unknown".
        stopped.addEventListener('abort', () =>
          clock.setTimeout(() => {
            cleaned++
            reject(stopped.reason)
          }, 100),
        )
      }),
  })
  const asked = status.all()
  await clock.advance(0)
  const stopped = status.stop()
  await clock.advance(100)
  await stopped
  expect(cleaned).toBe(2)
  expect(states(await asked)).toContain('codex unknown')
})
