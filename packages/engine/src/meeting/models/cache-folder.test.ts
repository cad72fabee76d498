/*
 * Checks the choice of a model folder on Windows and elsewhere, then the copying of an earlier
 * cache into the chosen folder. Platform and environment are passed in, so the Windows cases run
 * on any system.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import {
  createCacheFolder,
  getSpeechModelCacheDirCandidates,
  migrateSpeechModelCacheIfNeeded,
} from './cache-folder'

test('on Windows a folder with Hangul in its path gives way to shared ones without', () => {
  const requested = 'C:\\Users\\민준\\speech-models'
  // The two spellings of the first variable give the same root, which must be listed once. The
  // root with Hangul is skipped, as it would bring back the problem being avoided.
  const env = {
    PROGRAMDATA: 'D:\\Data',
    ProgramData: 'D:\\Data',
    ALLUSERSPROFILE: 'D:\\모두',
    PUBLIC: 'D:\\Public',
    SystemDrive: 'D:',
  }
  const candidates = getSpeechModelCacheDirCandidates(requested, 'win32', env)
  expect(
    candidates.map(({ dir }) => dir.replace(/\\pelmoria-next\\speech-models\\[0-9a-f]{16}$/, '…')),
  ).toEqual([
    'D:\\Data…',
    'D:\\Public\\Documents…',
    'D:\\Public…',
    'D:\\ProgramData…',
    'C:\\ProgramData…',
    requested,
  ])
  // The requested folder stays as the last resort and has nothing to migrate from, being the old
  // cache itself.
  expect([candidates[0]?.migrateFrom, candidates.at(-1)?.migrateFrom]).toEqual([requested, undefined])
  expect(getSpeechModelCacheDirCandidates('/home/민준', 'linux', env)).toEqual([{ dir: '/home/민준' }])
  expect(getSpeechModelCacheDirCandidates('C:\\models', 'win32', env)).toEqual([{ dir: 'C:\\models' }])
})

test('the first folder that can be made is taken, and gets the files that it lacks', async () => {
  const [old, dir] = [tempFolder(), tempFolder()]
  for (const folder of [old, dir]) mkdirSync(path.join(folder, 'model'))
  // Both files exist in the old cache, but `kept` also exists in the new one with other content,
  // which must win.
  for (const name of ['kept', 'copied']) writeFileSync(path.join(old, 'model', name), 'old')
  writeFileSync(path.join(dir, 'model/kept'), 'new')

  // `kept` is a file, so no folder can be made below it, whatever the user's rights.
  const impossible = { dir: path.join(old, 'model/kept/below') }
  expect(() => createCacheFolder([impossible])).toThrow()
  await migrateSpeechModelCacheIfNeeded(createCacheFolder([impossible, { dir, migrateFrom: old }]))
  const read = (name: string) => [name, readFileSync(path.join(dir, 'model', name), 'utf8')]
  expect(Object.fromEntries(readdirSync(path.join(dir, 'model')).map(read))).toEqual({
    copied: 'old',
    kept: 'new',
  })
})
