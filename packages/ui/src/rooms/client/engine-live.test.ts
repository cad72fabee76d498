import type { EngineClient, EngineEvent, RoomLiveEvent } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { engineLive } from './engine-live'

/** A live client over an engine whose calls the test answers. */
const start = () => {
  const calls: { method: string; params: Record<string, string>; answer: (result: unknown) => void }[] = []
  let emit = (_: EngineEvent) => {}
  const client = {
    call: (method: string, params: never) => new Promise((answer) => calls.push({ method, params, answer })),
    onEvent: (listener: typeof emit) => {
      emit = listener
    },
  }
  const live = engineLive(client as unknown as EngineClient)
  const answer = (index: number, result: unknown) => {
    calls[index]?.answer(result)
    return new Promise((resolve) => setTimeout(resolve))
  }
  return { live, calls, answer, tell: (event: RoomLiveEvent) => emit({ type: 'rooms.live', event }) }
}

test('one confirmation settles a send and its resend, also when it comes before their answers', async () => {
  const { live, calls, answer, tell } = start()
  const first = live.send('room', '안녕')
  const id = String(calls[1]?.params.id)
  const second = live.send('room', '안녕', id)
  expect(live.pending()).toBe(2)
  tell({ kind: 'acked', id, error: null })
  await Promise.all([answer(1, {}), answer(2, {})])
  await Promise.all([(await first).acked, (await second).acked])
  expect(live.pending()).toBe(0)
})

test('an outage fails open sends and counts once; a status event wins over the late first answer', async () => {
  const { live, answer, tell } = start()
  const changed = vi.fn()
  live.onFailed(changed)
  const sent = live.send('room', '안녕')
  await answer(1, {})
  tell({ kind: 'status', on: false, directText: false })
  tell({ kind: 'status', on: false, directText: false })
  await expect((await sent).acked).rejects.toThrow('rooms_live_unavailable')
  await answer(0, { on: true, directText: true })
  expect([live.failed(), live.generation(), changed.mock.calls.length]).toEqual([true, 1, 1])

  tell({ kind: 'status', on: true, directText: true, files: true })
  expect([live.files(), live.generation(), changed.mock.calls.length]).toEqual([true, 1, 2])
})

test('a watch hears only its own events, and a refused one ends with one error', async () => {
  const { live, calls, answer, tell } = start()
  const handlers = { batch: vi.fn(), error: vi.fn() }
  const stop = live.subscribe('room', handlers)
  const watch = String(calls[1]?.params.watch)
  tell({ kind: 'batch', watch: 'another-page-1', messages: [] })
  await answer(1, Promise.reject(new Error('too_many_watches')))
  tell({ kind: 'error', watch, error: 'again' })
  stop()
  live.presence(['no id'], () => {})()
  expect(handlers.batch).not.toHaveBeenCalled()
  expect(handlers.error.mock.calls).toEqual([[new Error('too_many_watches')]])
  expect(calls).toHaveLength(2)
})

test('in a room of more than 500 people all who are there show as online', () => {
  const { live, calls, tell } = start()
  const people = Array.from(
    { length: 501 },
    (_, i) => `00000000-0000-4000-8000-${String(i).padStart(12, '0')}`,
  )
  const heard = vi.fn()
  live.presence(people, heard)
  const watches = calls.slice(1).map(({ params }) => params)
  expect(watches.map(({ userIds }) => userIds?.length)).toEqual([500, 1])
  for (const { watch = '', userIds = [] } of watches) tell({ kind: 'presence', watch, online: [...userIds] })
  expect(heard).toHaveBeenLastCalledWith(new Set(people))
})
