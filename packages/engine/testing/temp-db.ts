import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { onTestFinished } from 'vitest'
import { type Db, openDb } from '../src/core'

/** An empty folder that goes when the test ends. */
export const tempFolder = (): string => {
  const folder = mkdtempSync(path.join(tmpdir(), 'pelmoria-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 3 }))
  return folder
}

/** A real, current database in a folder of its own, closed when the test ends. */
export const tempDb = (): Db => {
  const folder = tempFolder()
  const db = openDb(path.join(folder, 'engine.db'))
  onTestFinished(() => {
    db.close()
  })
  return db
}
