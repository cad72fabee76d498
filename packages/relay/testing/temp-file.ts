import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { onTestFinished } from 'vitest'

/** The path of a file that does not exist yet. Its folder is deleted when the test ends. */
export const tempFile = (name: string): string => {
  const folder = mkdtempSync(path.join(tmpdir(), 'pelmoria-relay-'))
  onTestFinished(() => rmSync(folder, { force: true, recursive: true }))
  return path.join(folder, name)
}
