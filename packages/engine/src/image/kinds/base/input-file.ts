import path from 'node:path'
import { entryStatus, isWithin, linkOnTheWay } from '../../../core'
import { str } from '../params'
import { BASE_COPY } from './texts'

export const INPUT_MAX_BYTES = 25 * 1024 * 1024

/** The full path of an input picture. Fails unless it is a plain file in the conversation's folder. */
export const inputFile = (cwd: string, raw: unknown): string => {
  const given = str(raw)
  if (given.trim() === '') throw new Error(BASE_COPY.noPath)
  const file = path.resolve(cwd, given)
  if (path.relative(cwd, file) === '' || !isWithin(cwd, file)) throw new Error(BASE_COPY.outside)
  if (linkOnTheWay(cwd, file)) throw new Error(BASE_COPY.link)
  const status = entryStatus(file)
  if (!status) throw new Error(BASE_COPY.missing)
  if (!status.isFile()) throw new Error(BASE_COPY.notFile)
  if (status.size > INPUT_MAX_BYTES) throw new Error(BASE_COPY.tooBig)
  return file
}
