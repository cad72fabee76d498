/*
 * Exercises the file-backed job index through real files in a temporary folder: order,
 * replacement, the size cap, and tolerance for bad content.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { fileIndex } from './job-index'

const entry = (n: number, cwd = '/a') => ({ cwd, key: n.toString(16).padStart(40, '0'), sessionKey: null })

test('the index keeps one entry for each job, the newest last, and 500 at most', () => {
  const file = path.join(tempFolder(), 'video-jobs.json')
  const index = fileIndex(file)
  // The last entry(1) replaces the first and moves to the end, while the same key under /b stays,
  // because folder and key together identify a job.
  for (const job of [entry(1), entry(2), entry(1, '/b'), entry(1)]) index.add(job)
  expect(index.list()).toEqual([entry(2), entry(1, '/b'), entry(1)])
  index.remove('/a', entry(1).key)
  expect(index.list()).toEqual([entry(2), entry(1, '/b')])
  // Entries 0 to 499 fill the index, so adding 500 pushes out entry(0).
  writeFileSync(file, JSON.stringify(Array.from({ length: 500 }, (_, n) => entry(n))))
  index.add(entry(500))
  expect([index.list().length, index.list()[0]]).toEqual([500, entry(1)])
})

test('entries of another shape are left out, and an index that cannot be read is not replaced', () => {
  const folder = tempFolder()
  const file = path.join(folder, 'video-jobs.json')
  writeFileSync(file, JSON.stringify([null, entry(1), { ...entry(2), key: '../x' }, { ...entry(3), cwd: 1 }]))
  expect(fileIndex(file).list()).toEqual([entry(1)])
  const unreadable = path.join(folder, 'folder.json')
  // A folder at this path exists but cannot be read as a file: list gives nothing, add throws
  // before writing.
  mkdirSync(unreadable)
  expect(fileIndex(unreadable).list()).toEqual([])
  expect(() => fileIndex(unreadable).add(entry(1))).toThrow()
})
