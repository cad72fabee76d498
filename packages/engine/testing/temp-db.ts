import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { type Db, openDb } from '../src/core'

/** An empty folder that is deleted when the test ends. */
export const tempFolder = (parent = tmpdir()): string => {
  const folder = mkdtempSync(path.join(parent, 'pelmoria-'))
  // A process that was just killed may still have written a file, so deleting may need another try.
  onTestFinished(() => vi.waitFor(() => rmSync(folder, { recursive: true, force: true, maxRetries: 3 })))
  return folder
}

/**
 * A temporary folder outside any git repository. Sandboxes of agents may create a ".git" entry in the usual temporary
 * folder at any time.
 */
export const tempFolderOutsideGit = (): string =>
  tempFolder(process.platform === 'win32' ? tmpdir() : '/var/tmp')

/** A real database with the current schema, in its own folder. Closed when the test ends. */
export const tempDb = (): Db => {
  const folder = tempFolder()
  const db = openDb(path.join(folder, 'engine.db'))
  onTestFinished(() => {
    db.close()
  })
  return db
}
