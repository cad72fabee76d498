// The browser behind the windows: how the application survives its failures, and hides that there is a browser.
import { symlink } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { afterAll, beforeAll, expect, onTestFinished, vi } from 'vitest'
import { ChromiumHost } from '../src/main/platform/chromium/chromium-host'
import { DevTools } from '../src/main/platform/chromium/devtools'
import type { WindowMode } from './support/debugged-browser'
import { realPlatform } from './support/real-platform'
import { SCREEN_NEEDS, VirtualScreen } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS)
const PAGES = {
  'index.html':
    '<!doctype html><title>pelmoria</title><p>words</p><button>button</button><textarea></textarea>',
}

/** The function itself: `realPlatform` replaces it with a spy. */
const { launch } = ChromiumHost.prototype

let screen: VirtualScreen
beforeAll(async () => {
  screen = await VirtualScreen.open()
})
// The screen is undefined when opening it failed.
afterAll(() => screen?.close())

/**
 * Cleanup is registered before the platform starts, so a start that fails also leaves nothing
 * behind. Passing `reuse` continues with the folder of an earlier start, which is how the tests
 * below imitate a restart.
 */
const start = async (
  mode: WindowMode,
  { reuse = undefined as string | undefined, headless = false } = {},
) => {
  const real = await realPlatform(PAGES, { env: { DISPLAY: screen.display }, mode, reuse })
  onTestFinished(real.remove)
  real.platform.handle('echo', (_sender, text) => text)
  await real.platform.start({ headless })
  return real
}

test('a browser that has lost its isolated apps gets ordinary windows, in the end without the wait', async () => {
  const first = await start('isolated')
  const page = await first.open({})
  expect(first.platform.mode).toBe('isolated')
  await page.run(`localStorage.draft = '0'`)
  await first.platform.quit()

  // The list holds the mode at each start, before a window opens. The first two starts still try
  // isolated apps and change to plain while opening the window; the third begins as plain. The
  // draft shows that storage survives the change of mode: round 0 reads '0' and writes '1', round
  // 1 reads '1' and writes '2', round 2 reads '2'.
  for (const [i, atStart] of ['isolated', 'isolated', 'plain'].entries()) {
    const { platform, open, exit } = await start('plain', { reuse: first.folder })
    expect(platform.mode).toBe(atStart)
    const { window, run } = await open({})
    expect(platform.mode).toBe('plain')
    expect(await run(`localStorage.draft`)).toBe(`${i}`)
    await run(`localStorage.draft = '${i + 1}'`)
    expect(await run(`test.request('echo', '가')`)).toBe('가')
    expect(window.destroyed).toBe(false)
    expect(exit).not.toHaveBeenCalled()
    await platform.quit()
  }
})

test.each([
  ['before its page has come', false],
  ['before the application knows its page', true],
])('a window that is closed %s stays closed, and the app stays in use', async (_when, unknown) => {
  const first = await start('isolated')
  const closing = vi.spyOn(ChromiumHost.prototype, 'launch')
  // One launch is intercepted: it runs the real `launch` and closes the new tab at a chosen
  // moment. Later launches behave as before, which the end of the test relies on.
  closing.mockImplementationOnce(async function (this: ChromiumHost, ...window) {
    const { session } = DevTools.prototype
    // The sessions made here never get an answer to `Target.setAutoAttach`, so the launch is held
    // up before it knows its page. The other case removes this stub at once and waits for the
    // launch to finish before it closes the tab.
    const slow = vi.spyOn(DevTools.prototype, 'session').mockImplementation(function (this: DevTools, id) {
      const { on, send } = session.call(this, id)
      const never = new Promise<never>(() => {})
      return {
        on,
        send: (method, ...rest) => (method === 'Target.setAutoAttach' ? never : send(method, ...rest)),
      }
    })
    if (!unknown) slow.mockRestore()
    const launched = launch.apply(this, window)
    if (!unknown) await launched
    // The tab may not exist yet, so this repeats until there is exactly one, and then closes it.
    await vi.waitFor(async () => {
      const { targetInfos } = await this.browser.send('Target.getTargets', { filter: [{ type: 'tab' }] })
      expect(targetInfos).toHaveLength(1)
      for (const { targetId } of targetInfos) await this.browser.send('Target.closeTarget', { targetId })
    })
    slow.mockRestore()
    return launched
  })
  // This forgets recorded calls but keeps the one-time implementation, so the count further down
  // covers just the window opened next.
  closing.mockClear()
  const frame = { title: 'pelmoria', width: 900, height: 600, background: '#ffffff' }
  const window = await first.platform.openWindow({ page: 'index.html', ...frame })
  await vi.waitFor(() => expect(window.destroyed).toBe(true))
  // A single call means that the closed window was not launched a second time.
  expect(closing).toHaveBeenCalledTimes(1)
  expect(first.platform.mode).toBe('isolated')
  expect(await (await first.open({})).run('1')).toBe(1)
  expect(first.platform.mode).toBe('isolated')
  await first.platform.clipboard.write('가') // through a window that is open
})

test('ordinary windows also work in a background launch', async () => {
  const { platform, open, host } = await start('plain', { headless: true })
  const { run } = await open({})
  expect(await run(`test.request('echo', 1)`)).toBe(1)
  expect(platform.mode).toBe('plain')

  // The answer has 200,000 characters of three bytes in UTF-8, about 600 kB. The spy shows that
  // such an answer travels as a one-time text in ordinary windows too.
  const take = vi.spyOn(host().oneTime, 'take')
  expect(await run(`test.request('echo', '가'.repeat(200000)).then(({ length }) => length)`)).toBe(200_000)
  expect(take).toHaveReturnedWith(expect.stringContaining('가가'))
})

test('uninstalled in the browser, the application ends, and the next start installs it again', async () => {
  const first = await start('isolated')
  const { window } = await first.open({})
  // This handler asks for hiding when the window closes, so the exit awaited below has to come
  // from the loss of the app.
  window.onClose(() => 'hide')
  const manifestId = first.lastPage().origin
  first
    .host()
    .browser.send('PWA.uninstall', { manifestId })
    .catch(() => {}) // the browser may end before it answers
  await vi.waitFor(() => expect(first.exit).toHaveBeenCalled(), 30_000)

  const next = await start('isolated', { reuse: first.folder })
  await next.open({})
  expect(next.platform.mode).toBe('isolated')
})

test('an app that an earlier version installed gets the features of this one, and keeps what it stored', async () => {
  const { start: startHost } = ChromiumHost.prototype
  const asEarlier = vi.spyOn(ChromiumHost.prototype, 'start')
  onTestFinished(() => asEarlier.mockRestore())
  // Before the first start, the manifest gets a shorter permissions policy. The spread comes
  // first, so the new `permissions_policy` replaces the one in the file. The second start runs the
  // real method and serves the full manifest again.
  asEarlier.mockImplementationOnce(function (this: ChromiumHost, headless) {
    const file = this.generatedFiles.get('/.well-known/manifest.webmanifest')
    const permissions_policy = { 'cross-origin-isolated': ['self'], 'clipboard-write': ['self'] }
    if (file) file.body = JSON.stringify({ ...JSON.parse(String(file.body)), permissions_policy })
    return startHost.call(this, headless)
  })
  // The three answers are, in order: Controlled Frame, reading the clipboard, and the microphone.
  // They turn from false to true once the new manifest has taken effect.
  const features = `[
    'HTMLControlledFrameElement' in globalThis,
    ...['clipboard-read', 'microphone'].map((name) => document.featurePolicy.allowsFeature(name)),
  ]`

  const earlier = await start('isolated')
  const before = await earlier.open({})
  expect(await before.run(features)).toEqual([false, false, false])
  await before.run(`localStorage.note = '그대로'`)
  await earlier.platform.quit()
  // This lock file is left when the folder is copied to a new PC while the application runs.
  await symlink('old-pc-4242', path.join(earlier.folder, 'data', 'browser', 'SingletonLock'))

  const after = await (await start('isolated', { reuse: earlier.folder })).open({})
  expect(await after.run(features)).toEqual([true, true, true])
  expect(await after.run('localStorage.note')).toBe('그대로')
})

test('a start while the application quits waits its turn, and is not sent away', async () => {
  const quitting = await realPlatform(PAGES, {})
  const next = await realPlatform(PAGES, { reuse: quitting.folder })
  onTestFinished(next.remove)
  await quitting.platform.takeInstanceLock({}, () => {})
  let taken: Promise<boolean> | undefined
  // The second instance asks for the lock while the first is still quitting. The handler must not
  // wait for that answer alone, because it may come only after the quit, which waits for this
  // handler. The race ends after 500 ms at the latest, or earlier if the answer comes too soon.
  quitting.platform.onBeforeQuit(async () => {
    taken = next.platform.takeInstanceLock({}, () => {})
    await Promise.race([taken, pause(500)]) // a slow stop of the engine
  })
  await quitting.platform.quit()
  expect(await taken).toBe(true)
})

test('a right click brings the browser’s menu only in text, and notices carry our name', async () => {
  const { platform, open } = await start('isolated')
  const { run } = await open({})
  // `dispatchEvent` returns false when a listener cancelled the event, so the filter keeps the
  // elements where the browser's own menu would appear.
  const menus = () =>
    run(`['p', 'button', 'textarea'].filter((name) => document.querySelector(name)
      .dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true })))`)
  expect(await menus()).toEqual(['textarea'])
  // With its words selected, the paragraph counts as text too.
  await run(`getSelection().selectAllChildren(document.querySelector('p'))`)
  expect(await menus()).toEqual(['p', 'textarea'])

  // The application must not use the page's own notifications, whose heading would be the app's id.
  await run(`globalThis.Notification = function () { throw new Error('shown by the page') }; 0`)
  const click = vi.fn()
  platform.notify({ title: '끝났어요', body: '본문', click })
  let tries = 0
  await vi.waitFor(
    () => {
      // The notification may take a while to appear, so the click is repeated every 500 ms. The
      // position alternates between x 1250 and 1255, so the pointer also moves between tries.
      screen.click(1250 + 5 * (tries++ % 2), 860) // The browser shows its notifications here.
      expect(click).toHaveBeenCalled()
    },
    { timeout: 30_000, interval: 500 },
  )
})
