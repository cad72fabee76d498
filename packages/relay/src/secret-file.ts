import fs from 'node:fs'
import path from 'node:path'
import { parseJson } from '@pelmoria/contract'

const OWNER_ONLY = 0o600
/** On Windows, a virus scanner or indexer may lock either file for a moment. */
const LOCK_CODES = ['EPERM', 'EACCES', 'EBUSY']
const RENAME_PAUSES_MS = [5, 15, 25]

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code ?? ''

/**
 * Writes a file that only its owner can read. After a crash or power failure it contains either the old or the new
 * text.
 */
export const writeSecretFile = (file: string, text: string): void => {
  const fresh = `${file}.tmp`
  fs.mkdirSync(path.dirname(file), { recursive: true })
  // Always create a new file: a leftover of a crash may have other access rights or be a link.
  fs.rmSync(fresh, { force: true })
  fs.writeFileSync(fresh, text, { flag: 'wx', mode: OWNER_ONLY, flush: true })
  if (process.platform !== 'win32') fs.chmodSync(fresh, OWNER_ONLY)
  for (const pause of RENAME_PAUSES_MS) {
    try {
      fs.renameSync(fresh, file)
      return
    } catch (error) {
      if (!LOCK_CODES.includes(codeOf(error))) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pause)
    }
  }
  fs.renameSync(fresh, file)
}

/**
 * Parses a JSON file; undefined when it is missing or malformed. Throws when it cannot be read, so that nobody
 * overwrites it.
 */
export const readSecretFile = (file: string): unknown => {
  try {
    return parseJson(fs.readFileSync(file, 'utf8'))
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return undefined
    throw error
  }
}
