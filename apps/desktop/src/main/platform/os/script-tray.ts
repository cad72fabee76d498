import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import type { Tray, TrayOptions } from '../desktop-platform'
import type { Command } from './system-programs'

/**
 * The tray icon of Windows and macOS, shown by a script of the operating system (see tray-scripts.ts). The script gets
 * its settings in PELMORIA_TRAY, prints one line for each event, and ends when its input closes. It also reports when
 * the machine goes to sleep and wakes, and on macOS when the person logs out: only a program with a native event loop
 * gets these events.
 */
export function scriptTray(
  [program, ...args]: Command,
  { icon, tip, menu, activate, onShown }: TrayOptions,
  { env, onSleep, onLogout }: { env: NodeJS.ProcessEnv; onSleep(asleep: boolean): void; onLogout(): void },
): Tray {
  let shown = false
  const setShown = (now: boolean) => {
    if (shown === now) return
    shown = now
    onShown?.(now)
  }
  const settings = {
    tip,
    menu: menu.map(({ label }) => label),
    small: Buffer.from(icon.small).toString('base64'),
    large: Buffer.from(icon.large).toString('base64'),
    template: icon.template,
  }
  const script = spawn(program, args, {
    env: { ...env, PELMORIA_TRAY: JSON.stringify(settings) },
    stdio: ['pipe', 'pipe', 'ignore'],
    windowsHide: true,
  })
  script.once('error', (error) => console.error('[pelmoria] no tray icon:', error.message))
  script.once('close', () => setShown(false))
  script.stdin.on('error', () => {}) // the script has already ended

  createInterface({ input: script.stdout }).on('line', (line) => {
    const [event, entry] = line.trim().split(' ')
    if (event === 'ready') setShown(true)
    if (event === 'activate') activate()
    if (event === 'menu') menu[Number(entry)]?.run()
    if (event === 'suspend' || event === 'resume') onSleep(event === 'suspend')
    if (event === 'end') onLogout()
  })

  return {
    get shown() {
      return shown
    },
    remove: () => void script.stdin.end(),
  }
}
