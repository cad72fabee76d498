/*
 * Checks that making a temporary folder clears away the folder of an ended process, contents
 * included, but keeps that of a running one.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { makeTempFolder, removeTempFolder } from './temp-folder'

test('a new folder takes the place of those that ended processes have left', async () => {
  const own = await makeTempFolder('pelmoria-test-')
  // spawnSync returns only after the child has exited, so this id belongs to an ended process.
  const { pid } = spawnSync(process.execPath, ['--version'])
  const left = path.join(tmpdir(), path.basename(own).replace(`${process.pid}`, `${pid}`))
  mkdirSync(path.join(left, 'out'), { recursive: true })
  const next = await makeTempFolder('pelmoria-test-')
  onTestFinished(() => Promise.all([own, next].map(removeTempFolder)).then(() => {}))
  expect([left, own, next].map(existsSync)).toEqual([false, true, true])
})
