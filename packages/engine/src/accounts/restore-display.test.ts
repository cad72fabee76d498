import {
  chmodSync,
  lstatSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startLoginService } from '../../testing/login-service'
import { writeLogin } from '../../testing/logins'
import { tempFolder } from '../../testing/temp-db'
import { tokenIdentity } from './identity'
import { restoreDisplay } from './restore-display'

test('the Claude program shows the person’s own login again, and its configuration stays as it is', async () => {
  const folder = tempFolder()
  const [real, configFile] = [join(folder, 'dotfiles.json'), join(folder, '.claude.json')]
  writeFileSync(
    real,
    JSON.stringify({ mcpServers: { mine: {} }, oauthAccount: { emailAddress: 'ben@example.com' } }),
  )
  chmodSync(real, 0o600)
  symlinkSync(real, configFile)
  const { api } = await startLoginService()
  const log: string[] = []
  const restore = (own: string) =>
    restoreDisplay(own, {
      identity: (file) => tokenIdentity(file, api),
      configFile,
      log: (line) => log.push(line),
    })

  const own = writeLogin('ann')
  expect(await restore(own)).toBe('restored')
  expect(JSON.parse(readFileSync(real, 'utf8'))).toEqual({
    mcpServers: { mine: {} },
    oauthAccount: {
      accountUuid: 'uuid-ann',
      emailAddress: 'ann@example.com',
      organizationUuid: '0123456789abcdef0123456789abcdef0123',
      displayName: 'ann',
      organizationName: 'Home',
      profileFetchedAt: expect.any(Number),
    },
  })
  expect(lstatSync(configFile).isSymbolicLink()).toBe(true)
  expect(statSync(real).mode & 0o777).toBe(0o600)
  expect(readdirSync(folder)).toHaveLength(2)

  const written = statSync(real).mtimeMs
  expect(await restore(own)).toBe('unchanged')
  expect(await restore(tempFolder())).toBe('skipped')
  expect(statSync(real).mtimeMs).toBe(written)
  expect(log).toEqual(['display restore skipped: no readable token identity in the user config dir'])

  writeFileSync(real, readFileSync(real, 'utf8').replace('0123456789abcdef', 'the company'))
  expect(await restore(own)).toBe('restored')

  writeFileSync(real, '{"half')
  await expect(restore(own)).rejects.toThrow()
  expect(readFileSync(real, 'utf8')).toBe('{"half')
})
