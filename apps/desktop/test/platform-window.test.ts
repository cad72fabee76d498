// The main window on a virtual screen with a window manager: closing it, hiding it and showing it again.

import { execFileSync } from 'node:child_process'
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { afterAll, beforeAll, expect, vi } from 'vitest'
import { type AppWindow, createDesktopPlatform, type DesktopPlatform } from '../src/main/platform'
import { SCREEN_NEEDS, VirtualScreen } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS)

let folder: string
let screen: VirtualScreen
let env: NodeJS.ProcessEnv
let platform: DesktopPlatform
let window: AppWindow
let ticks = 0
/** Ticks that came less than half a second after the last one. A throttled page ticks once a second. */
let wakefulTicks = 0
let tickedAt = 0
let markedOffScreen: unknown

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'pelmoria-window-'))
  screen = await VirtualScreen.open()
  env = { ...process.env, DISPLAY: screen.display, XDG_DATA_HOME: path.join(folder, 'share') }

  await mkdir(path.join(folder, 'pages'))
  await writeFile(path.join(folder, 'pages', 'index.html'), '<script src="tick.js"></script>')
  await writeFile(
    path.join(folder, 'pages', 'tick.js'),
    `setInterval(() => test.message('tick', document.documentElement.hasAttribute('data-off-screen'), performance.now()), 50)
    addEventListener('keyup', ({ key }) => test.message('released', key))`,
  )
  platform = createDesktopPlatform(
    {
      name: 'pelmoria',
      version: '1.2.3',
      packaged: false,
      data: path.join(folder, 'data'),
      resources: folder,
      pages: path.join(folder, 'pages'),
      icon: await readFile(new URL('../src/main/icons/icon.png', import.meta.url)),
      bridge: (channels) => Object.assign(globalThis, { test: channels }),
    },
    { env, exit: () => {} },
  )
  platform.on('tick', (_sender, marked, now) => {
    markedOffScreen = marked
    if (Number(now) < tickedAt + 500) wakefulTicks++
    tickedAt = Number(now)
    ticks++
  })
  await platform.start({ headless: false })
  window = await platform.openWindow({
    page: 'index.html',
    title: 'pelmoria',
    width: 1000,
    height: 700,
    background: '#ffffff',
  })
})

afterAll(async () => {
  await platform?.quit()
  screen?.close()
  await rm(folder, { recursive: true, force: true })
})

/** Position, size and title of each window on the screen or in the task bar. */
const onScreen = () =>
  execFileSync('wmctrl', ['-lG'], { env, encoding: 'utf8' })
    .split('\n')
    .filter(Boolean)
    .map((line) => line.replace(/^\S+ +\S+ +(\d+) +(\d+) +(\d+) +(\d+) +\S+ /, '$1,$2 $3x$4 '))

const pressCloseButton = () => execFileSync('wmctrl', ['-c', 'pelmoria'], { env })

test('the close button hides the window, whose page goes on, and it comes back where it was', async () => {
  const events: string[] = []
  for (const event of ['focus', 'blur', 'hide', 'closed', 'reloaded'] as const) {
    window.on(event, () => events.push(event))
  }
  const place = ['220,100 1000x700 pelmoria']
  await vi.waitFor(() => expect(onScreen()).toEqual(place), 15_000)
  await vi.waitFor(() => expect(window.focused).toBe(true), 15_000)
  await vi.waitFor(() => expect(ticks).toBeGreaterThan(1), 15_000)

  window.onClose(() => 'hide')
  for (const _time of ['first', 'second']) {
    events.length = 0
    pressCloseButton()
    await vi.waitFor(() => expect(onScreen()).toEqual([]), 15_000)
    await vi.waitFor(() => expect(events).toContain('hide'), 15_000)
    expect({ ...window }).toMatchObject({ visible: false, focused: false, destroyed: false })

    wakefulTicks = 0
    await vi.waitFor(() => expect(wakefulTicks).toBeGreaterThan(10))
    await expect.poll(() => markedOffScreen).toBe(true)

    await window.show()
    await expect.poll(() => markedOffScreen).toBe(false)
    await window.focus()
    await vi.waitFor(() => expect(onScreen()).toEqual(place), 15_000)
    await vi.waitFor(() => expect(platform.focusedWindow()).toBe(window), 15_000)
    expect(events).not.toContain('closed')
    expect(events).not.toContain('reloaded')
  }
})

test('the keys of the browser neither reload the page, close the window nor open another one', async () => {
  const reloaded = vi.fn()
  const blurred = vi.fn()
  const released = vi.fn()
  window.on('reloaded', reloaded)
  window.on('blur', blurred)
  platform.on('released', (_, key) => released(key))
  execFileSync('xdotool', ['key', 'F5', 'ctrl+r', 'ctrl+shift+r', 'shift+F5', 'ctrl+u', 'End'], { env })
  await vi.waitFor(() => expect(released).toHaveBeenCalledWith('End'), 15_000)
  ticks = 0
  await vi.waitFor(() => expect(ticks).toBeGreaterThan(10), 15_000)
  expect(reloaded).not.toHaveBeenCalled()
  expect(blurred).not.toHaveBeenCalled()

  // While the find bar is open, the browser gets the keys. F5 must not reload the page there either.
  execFileSync('xdotool', ['key', 'ctrl+f'], { env })
  await vi.waitFor(() => expect(blurred).toHaveBeenCalled(), 15_000)
  execFileSync('xdotool', ['key', 'F5'], { env })
  ticks = 0
  await vi.waitFor(() => expect(ticks).toBeGreaterThan(10), 15_000)
  expect(reloaded).not.toHaveBeenCalled()
  expect(window.visible).toBe(true)
})

test('without a tray the close button minimises, and the window can be restored', async () => {
  window.onClose(() => 'minimize')
  pressCloseButton()
  await vi.waitFor(() => expect(window.minimized).toBe(true), 15_000)
  await window.restore()
  await vi.waitFor(() => expect(window.minimized).toBe(false), 15_000)
})

test('a window that comes back from the task bar is on screen as soon as it has the focus', async () => {
  const minimized: boolean[] = []
  const stop = window.on('focus', () => minimized.push(window.minimized))
  for (let times = 0; times < 5; times++) {
    await window.minimize()
    await vi.waitFor(() => expect(window.focused).toBe(false), 15_000)
    execFileSync('xdotool', ['search', '--name', '^pelmoria$', 'windowactivate'], { env })
    await vi.waitFor(() => expect(window.focused).toBe(true), 15_000)
  }
  stop()
  expect(minimized).not.toContain(true)
})

test('once the shell agrees, the close button closes the window for good', async () => {
  const closed = vi.fn()
  window.on('closed', closed)
  window.onClose(() => 'close')
  pressCloseButton()
  await vi.waitFor(() => expect(closed).toHaveBeenCalledTimes(1), 15_000)
  expect(window.destroyed).toBe(true)
  await vi.waitFor(() => expect(onScreen()).toEqual([]), 15_000) // the window manager takes a moment
})
