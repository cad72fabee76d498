/*
 * Runs `runsCommitHook` on real repositories in temporary folders, with one hook place after
 * another: the repository's own hooks folder, a folder named by `core.hooksPath`, and the person's
 * settings. Each place is asked first without a relevant hook and then with one. The person's
 * settings come last, because from then on they would apply to every repository here.
 */
import { execFileSync } from 'node:child_process'
import { chmodSync, mkdirSync, realpathSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { runsCommitHook } from './commit-hooks'

test('a hook counts wherever git finds it for a commit or a new worktree', async () => {
  const home = realpathSync(tempFolder())
  onTestFinished(() => void vi.unstubAllEnvs())
  // Both `git` here and the tested code take their environment from this process, so the settings
  // of whoever runs the test stay out.
  vi.stubEnv('HOME', home)
  vi.stubEnv('XDG_CONFIG_HOME', path.join(home, 'config'))
  const git = (folder: string, ...args: string[]) => execFileSync('git', args, { cwd: folder })
  const repository = () => {
    // The question is asked from a subfolder, so a relative path in git's answer has to be
    // resolved from there.
    const folder = path.join(tempFolder(), 'a/sub')
    mkdirSync(folder, { recursive: true })
    git(path.dirname(folder), 'init', '--quiet')
    return { folder, top: path.dirname(folder) }
  }
  const addHook = (folder: string, name: string) => {
    mkdirSync(folder, { recursive: true })
    writeFileSync(path.join(folder, name), '#!/bin/sh\n')
    chmodSync(path.join(folder, name), 0o755)
  }

  const { folder, top } = repository()
  // A push runs this hook, a commit does not, so the answer stays false.
  addHook(path.join(top, '.git/hooks'), 'pre-push')
  expect(await runsCommitHook(folder)).toBe(false)
  addHook(path.join(top, '.git/hooks'), 'commit-msg')
  expect(await runsCommitHook(folder)).toBe(true)

  const other = repository()
  git(other.top, 'config', 'core.hooksPath', '.husky')
  // The folder `.husky` does not exist yet. Reading it fails, which counts as no hooks.
  expect(await runsCommitHook(other.folder)).toBe(false)
  addHook(path.join(other.top, '.husky'), 'post-checkout')
  expect(await runsCommitHook(other.folder)).toBe(true)

  // The person's own hooks for all repositories, from a file that their settings include.
  const plain = repository()
  expect(await runsCommitHook(plain.folder)).toBe(false)
  writeFileSync(path.join(home, '.gitconfig'), '[include]\n\tpath = work\n')
  writeFileSync(path.join(home, 'work'), '[core]\n\thooksPath = ~/hooks\n')
  addHook(path.join(home, 'hooks'), 'pre-commit')
  expect(await runsCommitHook(plain.folder)).toBe(true)
  // Nothing makes `home` a repository. Outside of one `rev-parse` fails, and the answer is true
  // without a look at any names.
  expect(await runsCommitHook(home)).toBe(true)
})
