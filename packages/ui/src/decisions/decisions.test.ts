import type { DecisionGroup, DecisionItem } from '@pelmoria/contract'
import { expect, onTestFinished, test } from 'vitest'
import { heldClient } from '../../testing/held-client'
import { openTarget, order } from './items'
import { DECISIONS_UI } from './texts'
import { followDecisions } from './use-decisions'

const item = (askedAt: number, more?: object) =>
  ({ askedAt, snoozedUntil: null, dismissedAt: null, ...more }) as DecisionItem

test('held items go below the open ones, and the oldest comes first', () => {
  const items = [item(2, { dismissedAt: 9 }), item(4), item(1, { snoozedUntil: 9 }), item(3)]
  expect(order(items).map(({ askedAt }) => askedAt)).toEqual([3, 4, 1, 2])
})

test.each([
  ['zun:pc', 'zun', null, { kind: 'zun' }],
  ['s1', 'project', 'shop', { kind: 'session', key: 's1', projectId: 'shop' }],
  ['room:1', 'room', null, undefined],
  ['s2', 'other', null, undefined],
])('the card of %s leads to its chat, if it has one', (sessionKey, kind, projectId, target) => {
  expect(openTarget(item(1, { approval: { sessionKey } }), { kind, projectId } as DecisionGroup)).toEqual(
    target,
  )
})

test('an age is told in whole hours, then in whole days', () => {
  const ages = [-2, 0.99, 1, 23.9, 24, 95].map((hours) => DECISIONS_UI.age(hours * 3_600_000))
  expect(ages).toEqual(['방금', '방금', '1시간째', '23시간째', '1일째', '3일째'])
})

test('a burst of events costs one call; a late answer and a failure leave the view', async () => {
  const { client, calls, tell, answer, flushPromises } = heldClient()
  let open: number | undefined
  const follow = () =>
    followDecisions(client, (view) => {
      open = view?.open
    })
  const stop = follow()
  tell({ type: 'nudge.changed' })
  tell({ type: 'session.removed', key: 's1' })
  await answer(1, { open: 2 })
  await answer(0, { open: 1 })
  expect([calls.length, open]).toEqual([2, 2])

  tell({ type: 'nudge.changed' })
  await answer(2, new Error('끊겼어요'))
  stop()
  tell({ type: 'nudge.changed' })
  await flushPromises()
  expect([calls.length, open]).toEqual([3, 2])

  onTestFinished(follow()) // subscribes again, as after a reconnect
  await answer(3, new Error('끊겼어요'))
  expect(open).toBe(2)
})
