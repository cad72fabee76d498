import { spawn, spawnSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { startLinuxDesktop } from './linux-desktop'

/** The tests are skipped if one of these is missing. For `testWith`. */
export const KEYBOARD_NEEDS = [
  'ibus-daemon',
  '/usr/share/ibus/component/hangul.xml',
  '/usr/share/doc/ibus-gtk3',
]

/** By default the input method starts with Latin letters, and switches to them when Escape is pressed. */
const SETTINGS = "[org/freedesktop/ibus/engine/hangul]\ninitial-input-mode='hangul'\noff-keys=''\n"

/**
 * Starts a Korean input method on a screen, for programs with the same home folder and the returned environment. It
 * composes "한" from the keys "gks". The key "Hangul" switches to Latin letters and back.
 */
export const startKoreanKeyboard = async (home: string, display: string) => {
  const desktop = await startLinuxDesktop()
  const config = path.join(home, '.config')
  const settings = path.join(config, 'glib-2.0/settings')
  mkdirSync(settings, { recursive: true })
  writeFileSync(path.join(settings, 'keyfile'), SETTINGS)
  const env = {
    HOME: home,
    PATH: process.env.PATH,
    DISPLAY: display,
    XDG_CONFIG_HOME: config,
    GSETTINGS_BACKEND: 'keyfile',
    ...desktop.env,
  }
  const flags = ['--panel', 'disable', '--emoji-extension', 'disable']
  const daemon = spawn('ibus-daemon', flags, { env, stdio: 'ignore' })
  while (spawnSync('ibus', ['engine', 'hangul'], { env }).status !== 0) {
    if (daemon.exitCode !== null) throw new Error('The input method did not start.')
    await pause(50)
  }
  return {
    // By default a busy computer can handle Enter after the first letter of the next syllable.
    env: { ...desktop.env, GTK_IM_MODULE: 'ibus', IBUS_ENABLE_SYNC_MODE: '1' },
    close: () => {
      daemon.kill()
      return desktop.close()
    },
  }
}
