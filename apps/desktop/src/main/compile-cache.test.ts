/*
 * Checks on a real temporary folder that pruning goes by the age of each file and looks into the
 * folders of all Node.js versions.
 */
import { existsSync, mkdirSync, utimesSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { expect, test } from 'vitest'
import { pruneCompileCache } from './compile-cache'

test('what was compiled over a month ago is removed, whichever Node.js wrote it', async () => {
  const data = tempFolder()
  // The cache folder does not exist yet, so this call must resolve without an error.
  await pruneCompileCache(data) // older versions of Node.js have no compile cache
  const folder = path.join(data, 'compile-cache', 'v24.0.0')
  mkdirSync(folder, { recursive: true })
  const file = (name: string, days: number) => {
    const made = path.join(folder, name)
    writeFileSync(made, '')
    // `utimesSync` takes seconds, not milliseconds.
    const time = Date.now() / 1000 - days * 24 * 60 * 60
    utimesSync(made, time, time)
    return made
  }
  // One day to either side of the 30-day limit.
  const [old, recent] = [file('old', 31), file('recent', 29)]
  await pruneCompileCache(data)
  expect([old, recent].map(existsSync)).toEqual([false, true])
})
