/*
 * Runs `applyLoginPath` against small shell scripts that play the person's login shell. Each
 * script gets the real arguments, so the tests cover the command, the marks around the path and
 * the merge. The environment is a plain object, and the search path of the test process stays as
 * it is.
 */
import { chmodSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { expect } from 'vitest'
import { applyLoginPath } from './search-path'

const test = testWith('/bin/sh')

/** The search path after a start, when this script is the login shell. */
const pathAfter = (script: string, { platform = 'darwin' as NodeJS.Platform, packaged = true } = {}) => {
  const shell = path.join(tempFolder(), 'shell')
  writeFileSync(shell, `#!/bin/sh\n${script}`)
  chmodSync(shell, 0o700)
  const env: NodeJS.ProcessEnv = { SHELL: shell, PATH: '/usr/bin:/bin' }
  applyLoginPath({ env, platform, packaged })
  return env.PATH
}

/**
 * The shell is called with `-ilc` and the command, so `$2` is the command. The double colon puts
 * an empty entry in the path, which the merge must drop.
 */
const LOGIN = 'echo Welcome; PATH=/opt/tools::/bin; eval "$2"; echo Bye'

test('the tools of the login shell come first, whatever else it prints', () => {
  expect(pathAfter(LOGIN)).toBe('/opt/tools:/bin:/usr/bin')
})

test('the path stays where the login shell fails or is not needed', () => {
  // In turn: a failing shell, one that prints no marks, another platform, and an unpackaged build.
  const paths = [
    pathAfter(`${LOGIN}; exit 1`),
    pathAfter('echo Welcome'),
    pathAfter(LOGIN, { platform: 'linux' }),
    pathAfter(LOGIN, { packaged: false }),
  ]
  expect(new Set(paths)).toEqual(new Set(['/usr/bin:/bin']))
})

test('a login shell that hangs is cut off, though it ignores the request to end', () => {
  const shell = path.join(tempFolder(), 'shell')
  // The sleep outlasts the 15 seconds allowed below, so merely waiting for the shell to end would
  // fail the test.
  writeFileSync(shell, "#!/bin/sh\ntrap '' TERM\nexec sleep 18\n", { mode: 0o755 })
  const env = { SHELL: shell, PATH: '/bin' }
  const began = Date.now()
  applyLoginPath({ env, platform: 'darwin', packaged: true })
  expect(Date.now() - began).toBeLessThan(15_000)
  expect(env.PATH).toBe('/bin')
})
