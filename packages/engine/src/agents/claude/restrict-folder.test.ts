import { execFileSync } from 'node:child_process'
import { expect } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { testWith } from '../../../testing/test-with'
import { restrictFolder } from './restrict-folder'

testWith('git')('git runs no file monitor that a repository names, and keeps what the person has set', () => {
  const cwd = tempFolder()
  const own = { GIT_CONFIG_COUNT: '1', GIT_CONFIG_KEY_0: 'user.name', GIT_CONFIG_VALUE_0: 'Ann' }
  const { env } = restrictFolder({ env: { PATH: process.env.PATH, ...own } }, '2.1.358', cwd)
  const git = (...args: string[]) => execFileSync('git', args, { cwd, env, encoding: 'utf8' }).trim()
  git('init', '--quiet', '--initial-branch=main')
  git('config', '--local', 'core.fsmonitor', './x')
  expect([git('config', 'core.fsmonitor'), git('config', 'user.name')]).toEqual(['false', 'Ann'])
})
