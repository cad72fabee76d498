import { checkoutOf } from '../../core'
import { LESSONS, type PendingLesson } from '../../lessons'
import { gitOutput } from '../hygiene/git'

/** A Mac takes names for the same that differ in case, or in how a Korean letter is put together. */
const folded = (name: string) => name.normalize('NFC').toLowerCase()

/** Whether git tracks one of the lessons. It may then have come with the repository, from anyone. */
export const anyTracked = async (dir: string, lessons: readonly PendingLesson[]): Promise<boolean> => {
  if (checkoutOf(dir) === undefined) return false
  const output = await gitOutput(['ls-files', '-z', '--', `:(icase)${LESSONS}`], dir)
  if (output === null) return true // unknown
  const tracked = new Set(output.split('\0').map((file) => folded(file.slice(LESSONS.length))))
  return lessons.some(({ name }) => tracked.has(folded(name)))
}
