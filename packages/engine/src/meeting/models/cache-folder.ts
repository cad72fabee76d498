// Chooses the folder for the speech models. On Windows the speech libraries cannot open a path with non-ASCII letters.

import { existsSync, mkdirSync } from 'node:fs'
import { copyFile, mkdir, readdir, rename } from 'node:fs/promises'
import path from 'node:path'
import { sha256 } from '../../core'

const WINDOWS_SAFE_CACHE_HASH_LENGTH = 16

interface CacheFolder {
  dir: string
  /** An earlier cache, from which files are copied. */
  migrateFrom?: string
}

const isAscii = (text: string) => /^\p{ASCII}*$/u.test(text)

const getWindowsAsciiSharedDataRoots = (env: NodeJS.ProcessEnv): string[] => {
  const roots = [
    env.PROGRAMDATA,
    env.ProgramData,
    env.ALLUSERSPROFILE,
    env.PUBLIC && path.win32.join(env.PUBLIC, 'Documents'),
    env.PUBLIC,
    env.SystemDrive && `${env.SystemDrive}\\ProgramData`,
    'C:\\ProgramData',
  ]
  return [...new Set(roots.filter((root): root is string => !!root && isAscii(root)))]
}

/** Folders in which the speech models can be stored, best first. */
export const getSpeechModelCacheDirCandidates = (
  requested: string,
  platform = process.platform,
  env = process.env,
): CacheFolder[] => {
  if (platform !== 'win32' || isAscii(requested)) return [{ dir: requested }]
  const digest = sha256(path.win32.resolve(requested))
  const name = digest.slice(0, WINDOWS_SAFE_CACHE_HASH_LENGTH)
  const shared = getWindowsAsciiSharedDataRoots(env).map((root) => ({
    dir: path.win32.join(root, 'pelmoria-next', 'speech-models', name),
    migrateFrom: requested,
  }))
  return [...shared, { dir: requested }]
}

/** The first candidate that can be created. */
export const createCacheFolder = (candidates: CacheFolder[]): CacheFolder => {
  let failure: unknown
  for (const candidate of candidates) {
    try {
      mkdirSync(candidate.dir, { recursive: true })
      return candidate
    } catch (error) {
      failure = error
    }
  }
  throw failure
}

/** Never fails: what was not copied is downloaded again. */
export const migrateSpeechModelCacheIfNeeded = async ({ dir, migrateFrom }: CacheFolder): Promise<void> => {
  if (!migrateFrom || migrateFrom === dir || !existsSync(migrateFrom)) return
  try {
    await copyMissingCacheEntry(migrateFrom, dir)
  } catch (error) {
    console.warn('[speech] Failed to migrate speech model cache to ASCII path:', error)
  }
}

const copyMissingCacheEntry = async (source: string, target: string): Promise<void> => {
  await mkdir(target, { recursive: true })
  for (const entry of await readdir(source, { withFileTypes: true })) {
    const [from, to] = [path.join(source, entry.name), path.join(target, entry.name)]
    if (entry.isDirectory()) await copyMissingCacheEntry(from, to)
    else if (!existsSync(to)) {
      await copyFile(from, `${to}.partial`)
      await rename(`${to}.partial`, to)
    }
  }
}
