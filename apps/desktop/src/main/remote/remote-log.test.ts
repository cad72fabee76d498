/*
 * Checks the file log in a real temporary folder: rotation by size, one entry per line, and the
 * console as fallback.
 */
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { expect, onTestFinished, test, vi } from 'vitest'
import { remoteFileLog } from './remote-log'

test('a full log becomes the predecessor, a line stays one line, and a failed write is no error', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  onTestFinished(() => warn.mockRestore())
  const file = path.join(tempFolder(), 'logs', 'remote.log')
  const log = remoteFileLog(file, 20)
  // An entry's time stamp alone has 24 characters, so one entry passes the limit of 20 bytes.
  // "second" therefore moves "first" aside, and "third" then replaces it with "second".
  for (const line of ['first', 'second', 'third\r\n\nline']) log(line)
  expect(readFileSync(`${file}.1`, 'utf8')).toMatch(/^\S+Z second\n$/)
  expect(readFileSync(file, 'utf8')).toMatch(/^\S+Z third line\n$/)

  remoteFileLog(path.join(file, 'below a file'))('lost')
  expect(warn).toHaveBeenLastCalledWith('[remote] lost')
})
