/*
 * Runs registerIpc on a recording platform with a fake engine, and asks through a window as its
 * page would. The tests cover who may call, what odd requests and failures turn into, when the
 * watches of a page are released, and that a failed send stays out of the engine.
 */
import type { Engine } from '@pelmoria/engine'
import { expect, onTestFinished, test, vi } from 'vitest'
import { RecordingPlatform } from '../../../test/support/recording-platform'
import { registerIpc } from './engine-bridge'

const OPTIONS = { page: 'index.html', title: 'pelmoria', width: 800, height: 600, background: '#ffffff' }

/** Opens a window whose engine answers with `call`. */
const connect = async (call: (method: string, params: object) => unknown) => {
  const platform = new RecordingPlatform('')
  const window = await platform.openWindow(OPTIONS)
  // registerIpc subscribes while `connect` runs, and the fake onEvent stores that listener here.
  // The returned function reads the variable at the time of the call, so it reaches the stored
  // listener and not this empty one.
  let tell: Parameters<Engine['onEvent']>[0] = () => {}
  const engine = {
    call: async (method: string, params: object) => call(method, params),
    onEvent: (listener: typeof tell) => {
      tell = listener
      return () => {}
    },
  } as unknown as Engine
  registerIpc({ ipc: platform, engine, windows: () => [window] })
  return { platform, window, tell: (event: Parameters<typeof tell>[0]) => tell(event) }
}

test('answers the pages of the application alone, and a failure with its text', async () => {
  const call = vi.fn((method: string): unknown => {
    if (method === 'fails') throw new Error('')
    return ['한 일']
  })
  const { platform, window } = await connect(call)
  const ask = (request: unknown) => window.ask('engine:call', request)

  expect(await platform.strangerAsks('engine:call', { method: 'list' })).toEqual({ error: 'unauthorized' })
  expect(call).not.toHaveBeenCalled()
  expect(await ask({ method: 'list', params: { a: 1 } })).toEqual({ result: ['한 일'] })
  // Params that are not a record reach the engine as an empty object, and an empty error message
  // still counts as a failure.
  expect(await ask({ method: 'fails', params: 'none' })).toEqual({ error: '' })
  // A null request has no method, so String(undefined) makes the name "undefined". The bridge
  // passes it on and leaves the judgement to the engine.
  expect(await ask(null)).toEqual({ result: ['한 일'] })
  expect(call.mock.calls).toEqual([
    ['list', { a: 1 }],
    ['fails', {}],
    ['undefined', {}],
  ])
})

test.for([
  ['closed', 'before'],
  ['closed', 'after'],
  ['reloaded', 'before'],
  ['reloaded', 'after'],
] as const)('what a page watches is released when it is %s %s the answer', async ([event, when]) => {
  const calls: string[] = []
  const { window } = await connect((method, params) => {
    calls.push(`${method} ${JSON.stringify(params)}`)
    // In the "before" case the page goes while the engine is still handling the second watch, so
    // that watch has no answer yet when the event arrives.
    if (when === 'before' && method === 'rooms.live.watch') window.happens(event)
  })
  await window.ask('engine:call', { method: 'office.watch', params: {} })
  await window.ask('engine:call', { method: 'rooms.live.watch', params: { watch: 'w' } })
  if (when === 'after') window.happens(event)
  // The first two calls are the watches themselves. Sorting leaves the order of the releases open.
  expect(calls.slice(2).sort()).toEqual(['office.unwatch {}', 'rooms.live.unwatch {"watch":"w"}'])
})

test('a late answer to a page that was reloaded leaves the watches of the new page alone', async () => {
  const released: object[] = []
  let answerOld = () => {}
  const { window } = await connect((method, params) => {
    if (method === 'rooms.live.unwatch') released.push(params)
    // Only the watch named "old" stays pending until answerOld runs; every other call is answered
    // at once.
    if (!Object.values(params).includes('old') || method !== 'rooms.live.watch') return undefined
    return new Promise<void>((resolve) => {
      answerOld = resolve
    })
  })
  const watch = (watch: string) =>
    window.ask('engine:call', { method: 'rooms.live.watch', params: { watch } })
  const old = watch('old')
  window.happens('reloaded')
  await watch('new')
  answerOld()
  await old
  // The old watch is released after its late answer, although its page has long been replaced, and
  // "new" is still held.
  expect(released).toEqual([{ watch: 'old' }])

  window.happens('closed')
  expect(released).toEqual([{ watch: 'old' }, { watch: 'new' }])
})

test('a window that cannot be sent an event does not throw into the engine', async () => {
  const { window, tell } = await connect(() => {})
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => logged.mockRestore())
  vi.spyOn(window, 'send').mockImplementation(() => {
    throw new Error('broken')
  })
  tell({ type: 'session.removed', key: 's1' } as Parameters<typeof tell>[0])
  expect(logged).toHaveBeenCalledWith(expect.stringContaining('engine:event'), new Error('broken'))
})
