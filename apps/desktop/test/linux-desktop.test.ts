// The tray icon and the notifications, on a private session bus with a simulated desktop.

import { readFileSync } from 'node:fs'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { afterAll, beforeAll, expect, vi } from 'vitest'
import { LinuxNotices } from '../src/main/platform/os/linux-notices'
import { linuxTray } from '../src/main/platform/os/linux-tray'
import { DESKTOP_NEEDS, type LinuxDesktop, startLinuxDesktop } from './support/linux-desktop'

const test = testWith(...DESKTOP_NEEDS)

const icon = (name: string) => readFileSync(new URL(`../src/main/icons/${name}`, import.meta.url))

/**
 * Both tests use this one desktop, and the second needs it without a notification service at
 * first, so their order matters.
 */
let desktop: LinuxDesktop

beforeAll(async () => {
  desktop = await startLinuxDesktop()
})

// When the start failed, `desktop` is still undefined, and the `?.` keeps this cleanup from adding
// an error of its own.
afterAll(() => desktop?.close())

test('the icon appears once there is a panel, and its menu and clicks arrive', async () => {
  const [activate, open, quit] = [vi.fn(), vi.fn(), vi.fn()]
  const tray = linuxTray(
    {
      icon: { small: icon('tray-16.png'), large: icon('tray-32.png'), template: false },
      tip: 'pelmoria',
      menu: [
        { label: '열기', run: open },
        { label: '끝내기', run: quit },
      ],
      activate,
    },
    desktop.env,
  )
  // Gives a tray without a panel time to report itself shown by mistake; checked at once, false
  // would prove little.
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(tray.shown).toBe(false)

  await desktop.addPanel()
  await vi.waitFor(() => expect(tray.shown).toBe(true), 5000)
  // The destination is read at each call, so this works only after the tray has registered, which
  // the wait above ensures.
  const ask = (path: string, iface: string, member: string, signature: string, body: unknown[]) =>
    desktop.bus.invoke({
      destination: desktop.registered[0],
      path,
      interface: iface,
      member,
      signature,
      body,
    })

  const [, pictures] = await ask('/StatusNotifierItem', 'org.freedesktop.DBus.Properties', 'GetAll', 's', [
    'org.kde.StatusNotifierItem',
  ]).then(
    (all: { Menu: string; IconPixmap: [number, number, Buffer][] }) => [all.Menu, all.IconPixmap] as const,
  )
  // Each pixel takes four bytes: 16 × 16 × 4 = 1024 and 32 × 32 × 4 = 4096. The offset read below
  // is row 16, column 3 of the larger picture.
  expect(pictures.map(([width, height, argb]) => [width, height, argb.length])).toEqual([
    [16, 16, 1024],
    [32, 32, 4096],
  ])
  // The left edge is opaque lime.
  expect(pictures[1]?.[2].readUInt32BE((16 * 32 + 3) * 4).toString(16)).toBe('ffc8f135')

  const menu = 'com.canonical.dbusmenu'
  // Asks from the root (0), to any depth (-1), for all properties (the empty list). The entries
  // get the ids 1 and 2 in the order of `menu`.
  const layout = await ask('/MenuBar', menu, 'GetLayout', 'iias', [0, -1, []])
  expect(JSON.stringify(layout)).toContain('[[1,{"label":"열기"},[]],[2,{"label":"끝내기"},[]]]')

  // Id 2 is '끝내기', so `quit` runs and `open` stays at zero calls.
  await ask('/MenuBar', menu, 'Event', 'isvu', [2, 'clicked', ['s', ''], 0])
  await ask('/StatusNotifierItem', 'org.kde.StatusNotifierItem', 'Activate', 'ii', [0, 0])
  expect([activate, open, quit].map((run) => run.mock.calls.length)).toEqual([1, 0, 1])

  await desktop.removePanel()
  await vi.waitFor(() => expect(tray.shown).toBe(false), 5000)
  tray.remove()
})

test('a notice is shown as plain text, and its click and end arrive; without a place for it, showing fails', async () => {
  const [click, close] = [vi.fn(), vi.fn()]
  const notices = new LinuxNotices({ name: 'pelmoria', iconFile: '/icon.png' }, desktop.env)
  const notice = { title: '끝났어요', body: 'a < b & <b>c</b>', click, close }
  // Has to come before `showNotices`. The same object succeeds afterwards, so one failure must not
  // stick.
  await expect(notices.show(notice)).rejects.toThrow()

  await desktop.showNotices()

  const takeBack = await notices.show(notice)
  // The body arrives with its markup characters as numeric entities, & as &#38; and < as &#60;, so
  // `<b>` is shown as typed.
  expect(desktop.shown).toEqual([
    ['pelmoria', '/icon.png', '끝났어요', 'a &#60; b &#38; &#60;b&#62;c&#60;/b&#62;'],
  ])
  desktop.pressNotice(8) // a notice of another program
  desktop.pressNotice(7)
  takeBack()
  // `click` is counted only after the end has arrived, so a click wrongly taken from notice 8
  // would make it two.
  await vi.waitFor(() => expect(close).toHaveBeenCalledTimes(1))
  expect(click).toHaveBeenCalledTimes(1)
})
