import { runInNewContext } from 'node:vm'
import type { Channels } from '@pelmoria/contract'
import { expect, onTestFinished, test, vi } from 'vitest'
import { RecordingPlatform } from '../../../test/support/recording-platform'
import { BRIDGE_DATA, pageBridge } from './page-bridge'
import { push, serve } from './serve'

interface Lamp {
  state(): Promise<string>
  set(state: string): Promise<string>
  unplug(): Promise<void>
  blink(times: number): void
  onChange(listener: (state: string) => void): () => void
}

const LAMP_CHANNELS: Channels<Lamp> = {
  state: ['request', 'lamp:state'],
  set: ['request', 'lamp:set'],
  unplug: ['request', 'lamp:unplug'],
  blink: ['message', 'lamp:blink'],
  onChange: ['push', 'lamp:state'],
}

const connect = async () => {
  const platform = new RecordingPlatform('')
  const options = { page: '', title: '', width: 1, height: 1, background: '' }
  const [main, other] = [await platform.openWindow(options), await platform.openWindow(options)]
  const blink = vi.fn()
  serve(
    platform,
    LAMP_CHANNELS,
    { from: () => main },
    {
      state: { from: 'any page', run: () => 'off' },
      set: { refused: () => 'unchanged', run: (_, state) => String(state) },
      unplug: () => {},
      blink: (_, times) => blink(times),
    },
  )
  return { main, other, blink }
}

test('a handler runs only for the senders of its rule; others get its refusal', async () => {
  const { main, other, blink } = await connect()
  expect(await main.ask('lamp:set', 'on')).toBe('on')
  expect(await other.ask('lamp:set', 'on')).toBe('unchanged')
  expect(await other.ask('lamp:state')).toBe('off')
  await expect(other.ask('lamp:unplug')).rejects.toThrow('unauthorized')
  other.tell('lamp:blink', 1)
  main.tell('lamp:blink', 2)
  await main.destroy()
  main.tell('lamp:blink', 3)
  expect(blink.mock.calls).toEqual([[2]])
})

test('a message whose handler rejects is logged', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => logged.mockRestore())
  const { main, blink } = await connect()
  blink.mockRejectedValue(new Error('no bulb'))
  main.tell('lamp:blink', 1)
  await expect
    .poll(() => logged.mock.calls)
    .toEqual([[expect.stringContaining('lamp:blink'), new Error('no bulb')]])
})

test('the page bridge, sent as text, makes a group from its table alone', async () => {
  const { main, blink } = await connect()
  const remove = () => {}
  const on = vi.fn(() => remove)
  const channels = { request: main.ask.bind(main), message: main.tell.bind(main), on }
  const data = { ...BRIDGE_DATA, shell: { ...BRIDGE_DATA.shell, groups: { lamp: LAMP_CHANNELS } } }
  const lamp: Lamp = runInNewContext(
    `(${pageBridge})(channels, ${JSON.stringify(data)}); pelmoriaShell.lamp`,
    { channels },
  )

  expect(await lamp.set('on')).toBe('on')
  lamp.blink(2)
  expect(blink).toHaveBeenCalledWith(2)
  const listener = () => {}
  expect(lamp.onChange(listener)).toBe(remove)
  expect(on).toHaveBeenCalledWith('lamp:state', listener)
  push(main, LAMP_CHANNELS, 'onChange', 'on')
  expect(main.pushes).toEqual([{ channel: 'lamp:state', args: ['on'] }])
})
