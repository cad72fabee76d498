import type { EngineClient } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { deckActions } from './deck-actions'

test.each([
  ['a conflict', { conflict: true }, 3, [expect.stringContaining('b 덱을 바꿔'), '덱 2개를 가져왔어요']],
  ['a failure', new Error('디스크가 가득 찼어요'), 2, ['디스크가 가득 찼어요']],
])('importing three decks of which the second meets %s', async (_, second, calls, said) => {
  const call = vi.fn(async (_method: string, { deck }: { deck: string }) => {
    if (deck === 'b' && second instanceof Error) throw second
    return deck === 'b' ? second : {}
  })
  const [say, loadDecks] = [vi.fn(), vi.fn()]
  const actions = deckActions({
    client: { call } as unknown as EngineClient,
    sessionKey: 'k',
    say,
    loadDecks,
  })
  await actions.importAll([...'abc'].map((deck) => ({ deck, slides: 1 })))
  expect(call).toHaveBeenCalledTimes(calls)
  expect(say.mock.calls.flat()).toEqual(said)
  expect(loadDecks).toHaveBeenCalledOnce()
})

test.each([
  [async () => ({ deck: 'a' }), true],
  [async () => ({ deck: null, conflict: true }), false],
  [async () => Promise.reject(new Error('디스크가 가득 찼어요')), false],
])('after %s the list knows whether a removed deck is back: %s', async (call, isBack) => {
  const client = { call } as unknown as EngineClient
  const actions = deckActions({ client, sessionKey: 'k', say: vi.fn(), loadDecks: async () => {} })
  expect(await actions.restore('a~1')).toBe(isBack)
})
