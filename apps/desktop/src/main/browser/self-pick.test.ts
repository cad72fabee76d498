import { expect, test, vi } from 'vitest'
import { RecordingPlatform } from '../../../test/support/recording-platform'
import { registerSelfPick } from './self-pick'

const RECT = { x: 0.4, y: 2, width: 30.6, height: 1 }

const connect = async (email: string | null) => {
  const ipc = new RecordingPlatform('')
  const options = { page: '', title: '', width: 1, height: 1, background: '' }
  const [main, other] = [await ipc.openWindow(options), await ipc.openWindow(options)]
  const capture = vi.spyOn(main, 'capture').mockResolvedValue(Buffer.from('png'))
  registerSelfPick({ ipc, win: () => main, email: () => email, owners: ['owner@example.com'] })
  return { main, other, capture }
}

test.each([
  [null, 'main'],
  ['guest@example.com', 'main'],
  ['owner@example.com', 'other'],
] as const)('%s may not pick in the %s window', async (email, which) => {
  const window = (await connect(email))[which]
  expect(await window.ask('selfPick:allowed')).toBe(false)
  await expect(window.ask('selfPick:capture', RECT)).rejects.toThrow('forbidden')
})

test('a listed account gets the picture of a sound rectangle', async () => {
  const { main, capture } = await connect(' Owner@Example.com ')
  expect(await main.ask('selfPick:allowed')).toBe(true)
  for (const bad of [null, { ...RECT, x: -1 }, { ...RECT, height: 0.9 }, { ...RECT, width: '9' }]) {
    expect(await main.ask('selfPick:capture', bad)).toBeNull()
  }
  expect(await main.ask('selfPick:capture', RECT)).toEqual({ mediaType: 'image/png', data: btoa('png') })
  expect(capture).toHaveBeenCalledExactlyOnceWith({
    clip: { x: 0, y: 2, width: 31, height: 1 },
    longestSide: 2000,
  })
})
