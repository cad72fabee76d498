import { closeSync, constants, fstatSync, openSync, readSync, realpathSync } from 'node:fs'
import path from 'node:path'
import type { ModData } from '@pelmoria/contract'
import { entryStatus, isWithin, linkOnTheWay } from '../../core'
import { PROJECT_FILE_COPY as COPY } from '../texts'
import { checkProjectPath } from './project-path'
import { looksSecret } from './secret-text'

const MAX_KIB = 64
const MAX_BYTES = MAX_KIB * 1024
/** Non-blocking, since opening a named pipe would otherwise hang the engine. */
const FLAGS = constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK

type Read = { text: string } | { reason: string }

/** Reads the project file that a mod declares, or returns why the mod may not read it. */
export const readProjectFile = (cwd: string, relative: string): Required<ModData>['project-file'] => {
  const checked = checkProjectPath(relative)
  const read = 'reason' in checked ? checked : readInside(cwd, path.join(cwd, relative))
  return { path: relative, ...('text' in read ? read : { text: null, ...read }) }
}

const readInside = (cwd: string, file: string): Read => {
  if (!entryStatus(file)) return { reason: COPY.missing }
  if (linkOnTheWay(cwd, file)) return { reason: COPY.link }
  let descriptor: number | undefined
  try {
    descriptor = openSync(file, FLAGS)
    const status = fstatSync(descriptor)
    // With more than one hard link, the file may also be a secret one under another name.
    if (!status.isFile() || status.nlink > 1) return { reason: COPY.notPlain }
    if (status.size > MAX_BYTES) return { reason: COPY.tooBig(MAX_KIB) }
    if (!isWithin(realpathSync(cwd), realpathSync(file))) return { reason: COPY.outside }
    const bytes = Buffer.alloc(MAX_BYTES + 1)
    return asText(bytes.subarray(0, readSync(descriptor, bytes)))
  } catch (error) {
    return { reason: (error as NodeJS.ErrnoException).code === 'ELOOP' ? COPY.link : COPY.missing }
  } finally {
    if (descriptor !== undefined) closeSync(descriptor)
  }
}

const asText = (bytes: Buffer): Read => {
  if (bytes.length > MAX_BYTES) return { reason: COPY.tooBig(MAX_KIB) }
  if (bytes.includes(0)) return { reason: COPY.binary }
  const text = bytes.toString()
  return looksSecret(text) ? { reason: COPY.secretText } : { text }
}
