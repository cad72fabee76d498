import type { EngineClient } from '@pelmoria/contract'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { RETRY_MS } from '../store'
import { type DeckListState, watchDeckList } from './use-deck-list'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const failingWith = async (message: string, remote: boolean) => {
  const call = vi.fn().mockRejectedValue(new Error(message))
  const states: DeckListState[] = []
  const client = { call, onEvent: () => () => {} } as unknown as EngineClient
  const follower = watchDeckList(client, 'k', remote, (state) => states.push(state))
  await vi.advanceTimersByTimeAsync(0)
  return { call, states, follower }
}

test.each([
  ['unknown method slides.decks', true, 'older'],
  ['EIO', false, undefined],
])('after "%s" the list is empty and is not asked for again', async (message, remote, problem) => {
  const { states } = await failingWith(message, remote)
  expect([states[0]?.list?.decks, states[0]?.problem, vi.getTimerCount()]).toEqual([[], problem, 0])
})

test('a lost connection does not hide that the PC is too old', async () => {
  const { call, states, follower } = await failingWith('unknown method slides.decks', true)
  call.mockRejectedValueOnce(new Error('no line'))
  await follower.load()
  expect([states.at(-1)?.problem, vi.getTimerCount()]).toEqual(['older', 0])
})

test('a remote screen asks again until it is answered or stopped, and keeps its list meanwhile', async () => {
  const { call, states, follower } = await failingWith('no line', true)
  const list = { decks: [{ name: 'a' }] }
  call.mockResolvedValueOnce(list)
  await vi.advanceTimersByTimeAsync(RETRY_MS)
  await follower.load()
  expect(states).toEqual([{ problem: 'connecting' }, { list }, { list, problem: 'connecting' }])
  follower.stop()
  expect(vi.getTimerCount()).toBe(0)
})
