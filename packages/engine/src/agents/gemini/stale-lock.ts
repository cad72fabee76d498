import { rmdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { Environment } from '../search-path'
import { geminiFolder } from './settings-files'

/** An older lock was left by a killed program: a running one holds it only for some milliseconds. */
const STALE_AFTER_MS = 2000
const CHECK_MS = 250

/**
 * Removes the lock on the project list while the `gemini` program starts, if a killed program has left it. The program
 * itself (0.59 to 0.72) would wait 13 seconds for it.
 */
export const clearingStaleLock = async <T>(env: Environment, start: Promise<T>): Promise<T> => {
  const lock = join(geminiFolder(env), 'projects.json.lock')
  const removeIfStale = async () => {
    if (Date.now() - (await stat(lock)).mtimeMs > STALE_AFTER_MS) await rmdir(lock)
  }
  const timer = setInterval(() => removeIfStale().catch(() => {}), CHECK_MS) // usually there is no lock
  try {
    return await start
  } finally {
    clearInterval(timer)
  }
}
