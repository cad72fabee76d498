import type { EngineEvent, OtherPcsEvent, ShellOtherPcs } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { draftKeyOf, isLasting } from '../unsaved'
import { otherPcClient, otherPcsApi } from './api'

test('unsent words belong to the PC, also after it was paired anew or the application was started again', () => {
  const key = (pcId: string) => draftKeyOf(otherPcClient({ call: vi.fn(), onEvent: vi.fn() }, pcId), 'zun')
  const [first, again, other] = ['b', 'b', 'c'].map(key)
  expect([again === first, other === first, isLasting(key('b'))]).toEqual([true, false, true])
})

test('a refused call is thrown with its code', async () => {
  const bridge = { call: async () => ({ error: '안 돼요', code: 'pc_only' }) } as unknown as ShellOtherPcs
  await expect(otherPcClient(otherPcsApi(bridge), 'b').call('vault.list', {})).rejects.toMatchObject({
    message: '안 돼요',
    code: 'pc_only',
  })
})

test("listeners share one subscription, and hear only their PC's events", () => {
  const subscribed = new Set<(event: OtherPcsEvent) => void>()
  const onEvent = (listener: (event: OtherPcsEvent) => void) => {
    subscribed.add(listener)
    return () => void subscribed.delete(listener)
  }
  const client = otherPcClient({ call: vi.fn(), onEvent }, 'b')
  const event: EngineEvent = { type: 'session.removed', key: 's1', projectId: 'shop' } as EngineEvent
  const listeners = [vi.fn(), vi.fn()]
  const stops = listeners.map((listener) => client.onEvent(listener))

  for (const pcId of ['b', 'c']) for (const tell of subscribed) tell({ type: 'event', pcId, event })
  expect(listeners.map(({ mock }) => mock.calls)).toEqual([[[event]], [[event]]])

  for (const stop of stops) stop()
  expect(subscribed.size).toBe(0)
  client.onEvent(vi.fn())
  expect(subscribed.size).toBe(1)
})
