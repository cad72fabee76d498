import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { expect, onTestFinished, test, vi } from 'vitest'
import { RecordingPlatform } from '../../../test/support/recording-platform'
import { registerShellIpc } from './shell-channels'

const connect = async (failing = {}) => {
  const platform = Object.assign(new RecordingPlatform(''), failing)
  const window = await platform.openWindow({ page: '', title: '', width: 1, height: 1, background: '' })
  registerShellIpc({ platform, windows: () => [window], projectsFolder: tempFolder() })
  return { platform, window }
}

test('only a trusted page opens anything, and only web addresses as links', async () => {
  const { platform, window } = await connect({ chosenFolder: '/shop' })
  expect(await platform.strangerAsks('shell:pickFolder')).toBeNull()
  expect(await platform.strangerAsks('shell:openPath', '/secret')).toBeUndefined()
  expect(await window.ask('shell:pickFolder')).toBe('/shop')
  for (const url of ['file:///a', 'x https://a.example', 7, 'HTTPS://a.example']) {
    await window.ask('shell:openExternal', url)
  }
  expect(platform.opened).toEqual(['HTTPS://a.example'])
})

test.for(['openPath', 'showInFolder', 'openExternal'])(
  'a failure of %s is logged and does not reach the page',
  async (name) => {
    const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
    onTestFinished(() => logged.mockRestore())
    const { window } = await connect({ [name]: () => Promise.reject(new Error('no program')) })
    expect(await window.ask(`shell:${name}`, 'https://a.example')).toBeUndefined()
    expect(logged).toHaveBeenCalledWith(expect.any(String), 'no program')
  },
)
