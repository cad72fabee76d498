/*
 * Tests how `followState` joins slow answers with changes that arrive meanwhile. `follow` keeps a
 * list on a client whose calls wait until the test answers them by index, so each test decides
 * what happens during a call and then compares the lists shown.
 */
import type { EngineEvent } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { heldClient } from '../../testing/held-client'
import { followState } from './follow-state'

/** Follows a list of removed sessions. "project.changed" loads it again. */
const follow = () => {
  const engine = heldClient()
  const shown: string[][] = []
  const following = followState<string[]>(
    engine.client,
    {
      known: ['known'],
      ask: (_, { call }) => call('session.list', {} as never) as unknown as Promise<string[]>,
      // Other events must return `list` itself: a new array with the same content would be shown
      // again.
      apply: (list, event) => (event.type === 'session.removed' ? [...list, event.key] : list),
      changes: ({ type }) => type === 'project.changed',
    },
    (list) => shown.push(list),
  )
  const removed = (key: string): EngineEvent => ({ type: 'session.removed', key })
  return { ...engine, ...following, shown, removed }
}

test('what comes while an answer is on its way is shown at once, and outlasts that answer', async () => {
  const { tell, removed, change, answer, shown } = follow()
  tell(removed('a'))
  change((list) => [...list, 'own'])
  tell({ type: 'github.changed' })
  // This answer knows neither change, so 'a' and 'own' are applied to it again in their order.
  await answer(0, ['old'])
  tell(removed('b'))
  expect(shown).toEqual([
    ['known', 'a'],
    ['known', 'a', 'own'],
    ['old', 'a', 'own'],
    ['old', 'a', 'own', 'b'],
  ])
})

test('one question at a time, and one more for all that called for it meanwhile', async () => {
  const { tell, removed, reload, calls, answer, shown } = follow()
  // The event and the reload both come during the first call, so one second call serves them both.
  tell({ type: 'project.changed' })
  const newest = reload()
  expect(calls).toHaveLength(1)
  tell(removed('a'))
  await answer(0, new Error('the line was lost'))
  expect(shown.at(-1)).toEqual(['known', 'a'])
  // 'a' came before this second call began, so it is not applied again and the answer stands
  // alone.
  await answer(1, ['new'])
  await newest
  expect([shown.at(-1), calls.length]).toEqual([['new'], 2])
})

test('once stopped it shows and asks nothing more', async () => {
  const { tell, removed, reload, stop, calls, answer, shown } = follow()
  reload()
  stop()
  tell(removed('a'))
  await answer(0, ['late'])
  // A reload after the stop still resolves, but makes no call, so the count stays at 1.
  await reload()
  expect([shown, calls.length]).toEqual([[], 1])
})
