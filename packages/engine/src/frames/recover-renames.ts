import { readdirSync, readFileSync, rmSync } from 'node:fs'
import path from 'node:path'
import { fields, parseJson, text } from '@pelmoria/contract'
import { errCode } from '../core'
import { readBytes } from '../work-files'
import { isPlainFrameName } from './frame-file'
import { HIDDEN_NAME, PLAN_NAME, placeFile, planName } from './move-files'
import { fileSize } from './pictures'

const MAX_PLAN_BYTES = 256 * 1024

const sameBytes = (a: string, b: string): boolean =>
  fileSize(a) === fileSize(b) && readFileSync(a).equals(readFileSync(b))

/** Gives a hidden file its name back, or a similar one when that is taken. */
const unhide = (dir: string, hidden: string, name: string, tag: string): void => {
  const from = path.join(dir, hidden)
  const { name: stem, ext } = path.parse(name)
  for (const to of [name, `${stem}-${tag}${ext}`].map((each) => path.join(dir, each))) {
    try {
      placeFile(from, to)
      return
    } catch (error) {
      if (errCode(error) !== 'EEXIST') throw error
    }
    if (sameBytes(from, to)) {
      rmSync(from) // The file already has its new name, so this is only a leftover copy.
      return
    }
  }
}

/**
 * Finishes a `renameInOrder` that was interrupted by a kill. If its plan exists, the files get their new names, else
 * their old ones. The caller has checked that no link leads to `dir`.
 */
export const recoverRenames = (dir: string): void => {
  try {
    const entries = readdirSync(dir)
    for (const hidden of entries) {
      const [, from = '', tag = ''] = HIDDEN_NAME.exec(hidden) ?? []
      if (!isPlainFrameName(from) || fileSize(path.join(dir, hidden)) === null) continue
      const plan = readBytes(path.join(dir, planName(tag)), MAX_PLAN_BYTES)
      const to = text(fields(plan && parseJson(plan.bytes.toString()))[from])
      unhide(dir, hidden, to && isPlainFrameName(to) ? to : from, tag)
    }
    for (const plan of entries.filter((name) => PLAN_NAME.test(name))) rmSync(path.join(dir, plan))
  } catch {
    // A read-only folder is still shown. The next call tries again.
  }
}
