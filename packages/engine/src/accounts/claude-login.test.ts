import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, vi } from 'vitest'
import { tempFolder } from '../../testing/temp-db'
import { testWith } from '../../testing/test-with'
import { runProcess } from '../process'
import { loginNewAccount, refreshLogin } from './claude-login'

const test = testWith('/bin/sh')

/** Creates a shell script that stands in for the Claude program. */
const program = (script: string): string => {
  const file = join(tempFolder(), 'claude')
  writeFileSync(file, `#!/bin/sh\n${script}\n`, { mode: 0o700 })
  return file
}

test('a sign-in happens in a folder of its own and without the application’s secrets', async () => {
  vi.stubEnv('PELMORIA_VAULT_KEY', 'secret')
  onTestFinished(() => {
    vi.unstubAllEnvs()
  })
  const claudePath = program(
    'echo "$* $PWD $CLAUDE_SECURESTORAGE_CONFIG_DIR $PELMORIA_VAULT_KEY" > "$CLAUDE_CONFIG_DIR/.credentials.json"',
  )
  const folder = await loginNewAccount({ claudePath })
  onTestFinished(() => rm(folder, { recursive: true }))
  expect(readFileSync(join(folder, '.credentials.json'), 'utf8')).toBe(
    `auth login --claudeai ${folder} ${folder} \n`,
  )
})

test('a sign-in that fails, is cut off or leaves no login leaves no folder either', async () => {
  const places = join(tempFolder(), 'places')
  const failing = program(`echo "$PWD" >> ${places}; echo no browser >&2; exit 1`)
  await expect(loginNewAccount({ claudePath: failing })).rejects.toThrow(
    'claude login did not finish: no browser',
  )
  const empty = program(`echo "$PWD" >> ${places}`)
  await expect(loginNewAccount({ claudePath: empty })).rejects.toThrow(/^claude login did not finish$/)
  const slow = program(`echo "$PWD" >> ${places}; exec sleep 60`)
  const stopping = new AbortController()
  const cut = loginNewAccount({ claudePath: slow, signal: stopping.signal })
  await vi.waitFor(() => expect(readFileSync(places, 'utf8').trim().split('\n')).toHaveLength(3))
  stopping.abort()
  await expect(cut).rejects.toThrow()
  expect(readFileSync(places, 'utf8').trim().split('\n').filter(existsSync)).toEqual([])
})

test('on macOS a login that is only in the keychain moves into the folder', async () => {
  const login = '{"claudeAiOauth":{}}'
  const actions: string[] = []
  const folder = await loginNewAccount({
    claudePath: program('true'),
    system: {
      platform: 'darwin',
      run: async (name, args, options) => {
        if (name !== 'security') return runProcess(name, args, options)
        actions.push(args[0] ?? '')
        return { code: 0, stdout: `${login}\n`, stderr: '' }
      },
    },
  })
  onTestFinished(() => rm(folder, { recursive: true }))
  expect(readFileSync(join(folder, '.credentials.json'), 'utf8')).toBe(login)
  expect(actions).toEqual(['find-generic-password', 'delete-generic-password'])
})

test('a renewal runs the program on the login’s folder and tells why it failed', async () => {
  const claudePath = program('echo "$CLAUDE_SECURESTORAGE_CONFIG_DIR: $1 $2" >&2; exit 3')
  await expect(refreshLogin('/logins/a', { claudePath })).rejects.toThrow(
    'claude exited 3: /logins/a: -p /usage',
  )
})
