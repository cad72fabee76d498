import { mkdirSync } from 'node:fs'
import path from 'node:path'
import type { DesktopPlatform } from '../platform'
import { appendCapped, withTime } from './hang-log'
import { watchHangs } from './watch-hangs'

/** Logs hangs to logs/hang.log in the data folder until the process ends. */
export const startHangWatch = (platform: DesktopPlatform, dataDir: string): void => {
  const file = path.join(dataDir, 'logs', 'hang.log')
  try {
    mkdirSync(path.dirname(file), { recursive: true })
  } catch {
    // Without the folder, only the main thread's messages are logged, to the console.
  }
  const { stop } = watchHangs({
    app: platform,
    power: platform.power,
    active: () => platform.focusedWindow() !== null,
    watchdog: { file },
    log: (message) => {
      console.warn(`[pelmoria] hang: ${message}`)
      appendCapped(file, withTime(message))
    },
  })
  platform.onWillQuit(stop)
}
