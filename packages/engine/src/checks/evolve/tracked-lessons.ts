import { checkoutOf } from '../../core'
import { LESSONS, type PendingLesson } from '../../lessons'
import { gitOutput } from '../hygiene/git'

/** macOS ignores the case of file names, and how a Korean letter is composed. */
const normalizedName = (name: string) => name.normalize('NFC').toLowerCase()

/** Whether git tracks one of the lessons. Then it may have come with the repository, written by anyone. */
export const anyTracked = async (dir: string, lessons: readonly PendingLesson[]): Promise<boolean> => {
  if (checkoutOf(dir) === undefined) return false
  const output = await gitOutput(['ls-files', '-z', '--', `:(icase)${LESSONS}`], dir)
  if (output === null) return true // git failed, so assume it
  const tracked = new Set(output.split('\0').map((file) => normalizedName(file.slice(LESSONS.length))))
  return lessons.some(({ name }) => tracked.has(normalizedName(name)))
}
