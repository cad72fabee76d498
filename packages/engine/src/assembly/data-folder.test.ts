/*
 * Checks that opening a data folder takes away the access that other users had to it and its
 * files.
 */
import { chmodSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../testing/temp-db'
import { openDataFolder } from './data-folder'

test.skipIf(process.platform === 'win32')('a data folder that others could read becomes private', () => {
  const folder = tempFolder()
  chmodSync(folder, 0o755)
  writeFileSync(path.join(folder, 'engine.db'), '', { mode: 0o644 })
  const db = openDataFolder(folder)
  // Read before `db.close()`, since SQLite normally deletes the `-wal` and `-shm` files when the
  // last connection closes.
  const modes = ['.', ...readdirSync(folder)].map((name) => [
    name,
    statSync(path.join(folder, name)).mode & 0o777,
  ])
  db.close()
  expect(Object.fromEntries(modes)).toEqual({
    '.': 0o700,
    'engine.db': 0o600,
    'engine.db-shm': 0o600,
    'engine.db-wal': 0o600,
  })
})
