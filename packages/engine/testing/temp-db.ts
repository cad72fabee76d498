import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { type Db, openDb } from '../src/core'

/** An empty folder that goes when the test ends. */
export const tempFolder = (parent = tmpdir()): string => {
  const folder = mkdtempSync(path.join(parent, 'pelmoria-'))
  // A program that was killed a moment ago may still have written a file.
  onTestFinished(() => vi.waitFor(() => rmSync(folder, { recursive: true, force: true, maxRetries: 3 })))
  return folder
}

/** The same outside any git repository: agents' sandboxes may make an entry ".git" in the usual place at any moment. */
export const tempFolderOutsideGit = (): string =>
  tempFolder(process.platform === 'win32' ? tmpdir() : '/var/tmp')

/** A real, current database in a folder of its own, closed when the test ends. */
export const tempDb = (): Db => {
  const folder = tempFolder()
  const db = openDb(path.join(folder, 'engine.db'))
  onTestFinished(() => {
    db.close()
  })
  return db
}
