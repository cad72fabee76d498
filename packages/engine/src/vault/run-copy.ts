import { randomBytes } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { RunUse } from '@pelmoria/contract'
import { fileSha256, sha256 } from '../core'
import { RUN_GRANT_COPY } from './texts'

const COPY_NAME = /^\.pmx-run-[0-9a-f]{32}\.(?:mjs|js|cjs|sh|py)$/

interface RunCopy {
  path: string
  remove(): void
}

/**
 * Copies exactly the granted script, so that a later change cannot change what runs. The copy lies beside the script,
 * where its relative imports still work. Throws if the script or the interpreter has changed.
 */
export const verifiedCopy = async (use: RunUse, tmpRoot: string): Promise<RunCopy> => {
  const { script } = use.at
  const interpreterSha256 = await fileSha256(use.interpreter)
  const bytes = readFileSync(script)
  if (interpreterSha256 !== use.interpreterSha256 || sha256(bytes) !== use.sha256) {
    throw new Error(RUN_GRANT_COPY.changed)
  }

  const name = `.pmx-run-${randomBytes(16).toString('hex')}${path.extname(script)}`
  const copy = path.join(path.dirname(script), name)
  const note = path.join(tmpRoot, 'copies', name)
  writeFileSync(copy, bytes, { flag: 'wx', mode: 0o500 })
  // Remember the copy's path, so that `removeLeftCopies` finds it after a crash.
  ignoreErrors(() => {
    mkdirSync(path.dirname(note), { recursive: true, mode: 0o700 })
    writeFileSync(note, copy, { mode: 0o600 })
  })
  return {
    path: copy,
    remove: () =>
      ignoreErrors(() => {
        rmSync(copy, { force: true })
        rmSync(note, { force: true })
      }),
  }
}

/** Removes the script copies that a crash has left. A small file in `tmpRoot` holds the path of each. */
export const removeLeftCopies = (tmpRoot: string): void =>
  ignoreErrors(() => {
    const notes = path.join(tmpRoot, 'copies')
    for (const name of readdirSync(notes).filter((one) => COPY_NAME.test(one))) {
      ignoreErrors(() => {
        const copy = readFileSync(path.join(notes, name), 'utf8')
        if (path.basename(copy) === name) rmSync(copy)
      })
    }
  })

const ignoreErrors = (tidy: () => void): void => {
  try {
    tidy()
  } catch {
    // A copy of the script may remain. It contains no secret.
  }
}
