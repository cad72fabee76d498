/*
 * Checks the search for a program with real files, whose modes and places decide whether
 * `resolveProgram` accepts or skips them.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { resolveProgram } from './resolve-program'

const folderWith = (files: Record<string, number>): string => {
  const folder = tempFolder()
  for (const [name, mode] of Object.entries(files)) writeFileSync(path.join(folder, name), '', { mode })
  return folder
}

test.skipIf(process.platform === 'win32')('a bare name is the first program of that name on the PATH', () => {
  const here = folderWith({ tool: 0o755 })
  const plain = folderWith({ tool: 0o644 })
  const folder = tempFolder()
  mkdirSync(path.join(folder, 'tool'))
  const bin = folderWith({ tool: 0o755 })
  // The relative entries are skipped even though one leads to a startable `tool`. In `plain` the
  // file is not executable, and in `folder` the name is a directory, which passes the access check
  // but is no file.
  const PATH = ['', '.', path.relative('.', here), plain, folder].join(':')

  expect(resolveProgram('tool', here, { PATH })).toBeNull()
  expect(resolveProgram('tool', here, { PATH: `${PATH}:${bin}` })).toBe(path.join(bin, 'tool'))
  expect(resolveProgram('./tool', here, { PATH: bin })).toBe(path.join(here, 'tool'))
})

test('Windows gets an extension added and never a batch file', () => {
  const bin = folderWith({ 'npm.CMD': 0o644, npm: 0o644, 'node.EXE': 0o644 })
  const resolve = (name: string) => resolveProgram(name, bin, { Path: bin }, 'win32')

  // Without PATHEXT the default list applies: `node.COM` is missing, so `node.EXE` is next.
  expect(resolve('node')).toBe(path.join(bin, 'node.EXE'))
  // The file without an extension is never a candidate, and `npm.CMD` is refused.
  expect(resolve('npm')).toBeNull()
  expect(resolve(path.join(bin, 'npm.CMD'))).toBeNull()
})
