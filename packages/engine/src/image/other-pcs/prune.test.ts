/*
 * Runs `prune` on a temporary folder and checks that age alone does not decide: an old file goes
 * from `results` but stays in `jobs`.
 */
import { mkdirSync, readdirSync, utimesSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { imageDir } from '../graph-files/image-folder'
import { prune } from './prune'

test('a start removes what is old, but no clip job: its film may be ready and has to be paid', async () => {
  const dir = tempFolder()
  const folders = ['jobs', 'results'].map((name) => path.join(imageDir(dir), name))
  for (const folder of folders) {
    mkdirSync(folder, { recursive: true })
    for (const name of ['old', 'new']) writeFileSync(path.join(folder, name), '')
    // Time 0 is in 1970, far beyond the seven days for which results are kept.
    utimesSync(path.join(folder, 'old'), 0, 0)
  }
  await prune(dir, Date.now())
  expect(folders.map((folder) => readdirSync(folder))).toEqual([['new', 'old'], ['new']])
})
