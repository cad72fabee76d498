import { appendFileSync, mkdirSync, statSync } from 'node:fs'
import path from 'node:path'

const MAX_BYTES = 1024 * 1024

/** Logs to the console and to logs/update.log. Synchronous, since the process may end right after a line. */
export const updateLog =
  (dataFolder: string) =>
  (message: string): void => {
    console.log(`[pelmoria] update: ${message}`)
    const file = path.join(dataFolder, 'logs', 'update.log')
    try {
      mkdirSync(path.dirname(file), { recursive: true })
      const full = (statSync(file, { throwIfNoEntry: false })?.size ?? 0) >= MAX_BYTES
      appendFileSync(file, `${new Date().toISOString()} ${message}\n`, { flag: full ? 'w' : 'a' })
    } catch {
      // The file cannot be written, but the line is on the console.
    }
  }
