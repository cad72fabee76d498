// Files of this PC that are attached to a mail.
import { lstat, readFile, realpath } from 'node:fs/promises'
import path from 'node:path'
import { MAIL_FILES_MAX, typeOfName } from '@pelmoria/contract'
import { GoogleApiError } from '../google-api'
import { ATTACH_COPY } from '../texts'
import type { MailFile } from './mime'

/** Throws to refuse a file. `given` is the path as the caller wrote it. */
export type AttachGuard = (path: string, realPath: string, given: string) => void

/**
 * An absolute path is returned unchanged, so `..` in it is not resolved.
 */
export const attachPath = (given: string, cwd: string): string =>
  path.isAbsolute(given) ? given : path.resolve(cwd, given)

/**
 * The limit is for all files together, in bytes. A total of exactly `MAIL_FILES_MAX` passes.
 */
export const checkSizes = (sizes: number[]): void => {
  const total = sizes.reduce((sum, size) => sum + size, 0)
  if (total > MAIL_FILES_MAX) throw new GoogleApiError(ATTACH_COPY.tooBig(total))
}

export const checkFilesSize = (files: MailFile[]): void => checkSizes(files.map(({ data }) => data.length))

/**
 * Checks all files before it reads any, so one refusal stops the mail before content is loaded.
 * The result keeps the order of `paths`.
 */
export const readMailFiles = async (
  paths: string[],
  cwd: string,
  guard?: AttachGuard,
): Promise<MailFile[]> => {
  const found: { name: string; real: string; size: number }[] = []
  for (const given of paths) {
    const file = attachPath(given, cwd)
    // `lstat` reports a link itself, where `stat` would report its target and the link check below
    // could never apply.
    const entry = await lstat(file).catch(() => {
      throw new GoogleApiError(ATTACH_COPY.missing(given))
    })
    if (entry.isSymbolicLink()) throw new GoogleApiError(ATTACH_COPY.link(given))
    if (!entry.isFile()) throw new GoogleApiError(ATTACH_COPY.notFile(given))
    // Resolves links among the parent folders too. The guard sees this path, and the same one is
    // read later.
    const real = await realpath(file)
    guard?.(file, real, given)
    found.push({ name: path.basename(file), real, size: entry.size })
  }
  checkSizes(found.map(({ size }) => size))
  return Promise.all(
    found.map(async ({ name, real }) => ({ name, mimeType: typeOfName(name), data: await readFile(real) })),
  )
}
