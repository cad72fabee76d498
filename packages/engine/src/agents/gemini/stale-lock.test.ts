/*
 * Checks on a real folder that `clearingStaleLock` removes a leftover lock, but not before it is
 * two seconds old.
 */
import { existsSync, mkdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { clearingStaleLock } from './stale-lock'

test('a lock goes only when no living program would have held it so long', async () => {
  const home = tempFolder()
  const lock = join(home, '.gemini', 'projects.json.lock')
  mkdirSync(lock, { recursive: true })
  const taken = statSync(lock).mtimeMs
  // The wait for the removal is itself the start, so the checks go on until the lock is gone.
  await clearingStaleLock(
    { GEMINI_CLI_HOME: home },
    vi.waitFor(() => expect(existsSync(lock)).toBe(false), 15_000),
  )
  expect(Date.now() - taken).toBeGreaterThan(2000)
}, 20_000)
