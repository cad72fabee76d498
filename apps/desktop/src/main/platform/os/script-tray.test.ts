/*
 * Runs `scriptTray` against a small Node.js program in place of a real tray script, and collects
 * callbacks in `heard` to check their order. The macOS script is only parsed.
 */
import { Script } from 'node:vm'
import { expect, test, vi } from 'vitest'
import { scriptTray } from './script-tray'
import { trayScript } from './tray-scripts'

const icon = { small: new Uint8Array(1), large: new Uint8Array(1), template: false }

test('the lines of the script become clicks and power notices, and its end takes the icon away', async () => {
  const heard: unknown[] = []
  const record = (what: unknown) => () => void heard.push(what)
  // The label is at index 1, so this prints "menu 1"; "menu 9" matches no entry and must leave no
  // trace. Reading stdin keeps the program alive until `remove` closes it.
  const script = `
    const { menu } = JSON.parse(process.env.PELMORIA_TRAY)
    process.stdout.write(['ready', 'menu ' + menu.indexOf('끝내기'), 'menu 9', 'activate', 'suspend', 'resume', 'end', ''].join('\\r\\n'))
    process.stdin.resume()`
  const menu = ['열기', '끝내기'].map((label) => ({ label, run: record(label) }))
  const tray = scriptTray(
    [process.execPath, '-e', script],
    { icon, tip: 'pelmoria', menu, activate: record('activate'), onShown: (shown) => heard.push({ shown }) },
    { env: process.env, onSleep: (asleep) => heard.push({ asleep }), onLogout: record('logout') },
  )
  const events = [{ shown: true }, '끝내기', 'activate', { asleep: true }, { asleep: false }, 'logout']
  await vi.waitFor(() => expect(heard).toEqual(events), 10_000)
  expect(tray.shown).toBe(true)
  tray.remove()
  await vi.waitFor(() => expect(heard.at(-1)).toEqual({ shown: false }), 10_000)
})

test('the script for macOS parses', () => {
  // `Script` compiles without running, so the globals of macOS need not exist here.
  expect(() => new Script(String(trayScript('darwin').at(-1)))).not.toThrow()
})
