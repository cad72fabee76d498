import { rmdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { Environment } from '../search-path'
import { geminiFolder } from './settings-files'

/** A living program holds the lock for some milliseconds. */
const LEFT_MS = 2000
const LOOK_MS = 250

/**
 * Waits for a start of the `gemini` program and meanwhile removes the lock on its project list, if a killed program
 * has left one. By itself the program (0.59 to 0.72) waits 13 seconds for that lock, and the person with it.
 */
export const clearingLeftLock = async <T>(env: Environment, start: Promise<T>): Promise<T> => {
  const lock = join(geminiFolder(env), 'projects.json.lock')
  const clear = async () => {
    if (Date.now() - (await stat(lock)).mtimeMs > LEFT_MS) await rmdir(lock)
  }
  const looking = setInterval(() => clear().catch(() => {}), LOOK_MS) // Mostly there is none.
  try {
    return await start
  } finally {
    clearInterval(looking)
  }
}
