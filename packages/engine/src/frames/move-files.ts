import { randomBytes } from 'node:crypto'
import { constants, copyFileSync, existsSync, linkSync, renameSync, unlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { errCode, isLink } from '../core'
import { EDIT_COPY, ROLLBACK_COPY } from './texts'

const succeeds = (step: () => void): boolean => {
  try {
    step()
    return true
  } catch {
    return false
  }
}

/**
 * Moves a file without overwriting: throws "EEXIST" when `to` exists. With `keepOld`, returns true when `from` could
 * not be removed and remains as a copy.
 */
export const placeFile = (from: string, to: string, keepOld = false): boolean => {
  try {
    linkSync(from, to)
  } catch (error) {
    if (errCode(error) === 'EEXIST') throw error
    copyFileSync(from, to, constants.COPYFILE_EXCL) // a file system without hard links
  }
  try {
    unlinkSync(from)
    return false
  } catch (error) {
    if (keepOld) return true
    succeeds(() => unlinkSync(to))
    throw error
  }
}

interface FileMove {
  from: string
  to: string
}

/** The hidden name of a file during a renaming. Contains the old name and the tag of the renaming. */
export const HIDDEN_NAME = /^\.(.+)\.([0-9a-f]{12})\.reorder$/s

/**
 * The name of the file that lists the new names. It exists while files are being renamed, so that `recoverRenames` can
 * finish after a crash.
 */
export const planName = (tag: string): string => `.${tag}.reorder-plan`
export const PLAN_NAME = /^\.[0-9a-f]{12}\.reorder-plan$/

interface Rename extends FileMove {
  hidden: string
  /** Which of its three names the file has now. */
  now: 'from' | 'hidden' | 'to'
}

/** Gives every file its old name back. Returns messages that name the files for which this failed. */
const rollBack = (dir: string, renames: Rename[], plan: string): string[] => {
  const at = (name: string) => path.join(dir, name)
  const stuck: string[] = []
  const copiesLeft: string[] = []
  const latestFirst = [...renames].reverse()
  for (const rename of latestFirst.filter(({ now }) => now === 'to')) {
    if (succeeds(() => renameSync(at(rename.to), at(rename.hidden)))) rename.now = 'hidden'
    else stuck.push(rename.to)
  }
  // Delete the plan first: without it, `recoverRenames` restores the old names if the engine is killed from here on.
  succeeds(() => unlinkSync(plan))
  for (const { hidden, from } of latestFirst.filter(({ now }) => now === 'hidden')) {
    try {
      if (placeFile(at(hidden), at(from), true)) copiesLeft.push(hidden)
    } catch {
      stuck.push(hidden)
    }
  }
  return [
    ...(stuck.length > 0 ? [ROLLBACK_COPY.stuck(stuck)] : []),
    ...(copiesLeft.length > 0 ? [ROLLBACK_COPY.left(copiesLeft)] : []),
  ]
}

/**
 * Renames `names` to `next`, all or none; `current` is every frame name in the folder.
 * The files pass through hidden names, since a new name may be another file's old one.
 */
export const renameInOrder = (
  dir: string,
  current: readonly string[],
  names: readonly string[],
  next: readonly string[] | null | undefined,
): FileMove[] => {
  if (next?.length !== names.length) throw new Error(EDIT_COPY.reorderNames)
  const at = (name: string) => path.join(dir, name)
  const moves = names
    .map((from, index) => ({ from, to: next[index] ?? from }))
    .filter(({ from, to }) => from !== to)
  const existing = new Set(current.map((name) => name.toLowerCase()))
  if (moves.some(({ to }) => !existing.has(to.toLowerCase()) && (existsSync(at(to)) || isLink(at(to))))) {
    throw new Error(EDIT_COPY.reorderTaken)
  }

  if (moves.length === 0) return moves
  const tag = randomBytes(6).toString('hex')
  const plan = at(planName(tag))
  const renames = moves.map(
    (move): Rename => ({ ...move, hidden: `.${move.from}.${tag}.reorder`, now: 'from' }),
  )
  try {
    for (const rename of renames) {
      renameSync(at(rename.from), at(rename.hidden))
      rename.now = 'hidden'
    }
    const newNames = Object.fromEntries(moves.map(({ from, to }) => [from, to]))
    writeFileSync(plan, JSON.stringify(newNames), { flag: 'wx', flush: true })
    for (const rename of renames) {
      placeFile(at(rename.hidden), at(rename.to))
      rename.now = 'to'
    }
  } catch (cause) {
    const why = errCode(cause) === 'EEXIST' ? EDIT_COPY.reorderTaken : EDIT_COPY.reorderFailed
    throw new Error([why, ...rollBack(dir, renames, plan)].join(' · '), { cause })
  }
  succeeds(() => unlinkSync(plan))
  return moves
}
