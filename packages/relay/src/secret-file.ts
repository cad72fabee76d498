import fs from 'node:fs'
import path from 'node:path'
import { parseJson } from '@pelmoria/contract'

const OWNER_ONLY = 0o600
/** On Windows a virus scanner or an indexer may hold either file for a moment. */
const LOCK_CODES = ['EPERM', 'EACCES', 'EBUSY']
const RENAME_PAUSES_MS = [5, 15, 25]

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code ?? ''

/** Writes a file for its owner alone. After a crash or a power cut it holds the old text or the new one. */
export const writeSecretFile = (file: string, text: string): void => {
  const fresh = `${file}.tmp`
  fs.mkdirSync(path.dirname(file), { recursive: true })
  // A file left by a crash would keep its own access rights, and a link would be followed.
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

/** What a JSON file holds; undefined when it is missing or malformed. A read error is thrown, so that nobody overwrites it. */
export const readSecretFile = (file: string): unknown => {
  try {
    return parseJson(fs.readFileSync(file, 'utf8'))
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return undefined
    throw error
  }
}
