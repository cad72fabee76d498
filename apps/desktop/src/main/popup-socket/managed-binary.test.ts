/*
 * Checks with real files how the daemon's program is installed, replaced and restarted. The tests
 * go from `installManagedBinary` as a whole to its parts: `replaceFile` with a failing rename, and
 * `restartDaemon` with a shell script in the daemon's place.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { expect, test, vi } from 'vitest'
import { installManagedBinary, replaceFile, restartDaemon } from './managed-binary'

const places = () => {
  const folder = tempFolder()
  return { source: path.join(folder, 'shipped'), destination: path.join(folder, 'bin', 'daemon') }
}

test.for(['linux', 'win32'] as const)(
  'only a replaced program is restarted, unawaited: %s',
  async (platform) => {
    const { source, destination } = places()
    // This promise never resolves, so an `install` that awaited the restart would hang the test.
    const restart = vi.fn(() => new Promise<void>(() => {}))
    const install = (shipped?: string, env = {}) =>
      installManagedBinary(shipped, { destination, env, platform, restart })
    expect(await install(source)).toBeNull()

    writeFileSync(source, 'one')
    // The first call installs the program, the second finds the same content, and the third has
    // nothing to copy but finds the installed one. None of them may restart the daemon.
    for (const shipped of [source, source, undefined]) expect(await install(shipped)).toBe(destination)
    expect(restart).not.toHaveBeenCalled()

    writeFileSync(source, 'two')
    // The path from the environment is used although nothing is shipped, and the blanks around it
    // must not matter.
    await install(undefined, { PELMORIA_NETWORK_DEV_BIN: ` ${source} ` })
    expect(restart.mock.calls).toEqual([[destination]])
    expect([readFileSync(destination, 'utf8'), readdirSync(path.dirname(destination))]).toEqual([
      'two',
      ['daemon'],
    ])
  },
)

test('on Windows the old program is put back when the new one cannot take its place', async () => {
  const { source, destination } = places()
  writeFileSync(source, 'old')
  await replaceFile(source, destination, 'win32')
  writeFileSync(source, 'new')
  // Only moving the new file into place fails. Setting the old program aside and putting it back
  // use the real `rename`.
  const move: typeof rename = (from, to) =>
    String(from).endsWith('.new') ? Promise.reject(new Error('locked')) : rename(from, to)
  await expect(replaceFile(source, destination, 'win32', move)).rejects.toThrow('locked')
  expect(readFileSync(destination, 'utf8')).toBe('old')
})

test.skipIf(process.platform === 'win32')('only a daemon that was stopped is started again', async () => {
  const { source, destination } = places()
  const log = `${source}.log`
  // Three replies to "stop": it was not running, the command failed, and it was stopped. Only the
  // last may lead to a start, so the log ends with a single "who" after three stops.
  for (const stop of ['echo Not Running', 'exit 1', 'echo stopped']) {
    writeFileSync(source, `#!/bin/sh\necho "$1" >> '${log}'\n${stop}\n`)
    await replaceFile(source, destination, process.platform)
    await restartDaemon(destination)
  }
  await expect.poll(() => readFileSync(log, 'utf8'), { timeout: 10_000 }).toBe('stop\nstop\nstop\nwho\n')
})
