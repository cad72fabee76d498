// Repositories copied from elsewhere, as from an archive, whose configuration names programs.
import { appendFileSync, existsSync, realpathSync, rmSync } from 'node:fs'
import path from 'node:path'
import { idleRepository } from '@pelmoria/stand-ins/idle-repository'
import { expect } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { testWith } from '../../../testing/test-with'
import { runProcess } from '../../process'
import { gitOutput } from './git'
import { status } from './git-lists'
import { gitState } from './git-state'

/**
 * Builds a repository whose `.md` files go through the named filter, which no configuration
 * defines yet. `command` creates the trace file and then hands its input on unchanged, so the
 * trace shows that it ran while the content still equals the commit.
 */
const setUp = (filter = 'x') => {
  const root = realpathSync(tempFolder())
  const dir = path.join(root, 'copied')
  const files = { '.gitattributes': `*.md filter=${filter}\n`, 'a.md': 'one' }
  const repository = idleRepository(dir, files)
  const trace = path.join(root, 'trace')
  return {
    ...repository,
    dir,
    trace,
    files,
    command: `touch ${trace}; cat`,
    append: (file: string, text: string) => appendFileSync(path.join(dir, '.git', file), `\n${text}\n`),
  }
}
type Copied = ReturnType<typeof setUp>

/**
 * Each entry defines the filter in another place that git reads. The commands are in quotes, since
 * git takes a bare semicolon as the start of a comment.
 */
const FILTERS: Record<string, (copied: Copied) => unknown> = {
  'a filter': ({ command, append }) => append('config', `[filter "x"]\nclean = "${command}"`),
  'a required filter process': ({ command, append }) =>
    append('config', `[filter "x"]\nprocess = "${command}"\nrequired = true`),
  'a filter in an included file': ({ command, append }) => {
    append('more', `[filter "x"]\nclean = "${command}"`)
    append('config', '[include]\npath = more')
  },
  "a filter in a work tree's own configuration": ({ dir, git, command }) => {
    // Without this extension, `--worktree` would write to the ordinary configuration of the
    // repository.
    git(dir, 'config', 'extensions.worktreeConfig', 'true')
    git(dir, 'config', '--worktree', 'filter.x.clean', command)
  },
  'a filter in a submodule': ({ dir, git, files, command }) => {
    const inner = idleRepository(path.join(dir, 'inner'), files)
    git(dir, 'add', 'inner')
    git(dir, 'commit', '-m', 'Add')
    // The outer repository's configuration does not contain this filter, so listing its filters
    // cannot find it. Only a status that stays out of submodules avoids it.
    inner.git(path.join(dir, 'inner'), 'config', 'filter.x.clean', command)
    inner.age(path.join(dir, 'inner'))
  },
}

testWith('git').each(Object.entries(FILTERS))('%s does not run for a status', async (_, prepare) => {
  const copied = setUp()
  prepare(copied)
  // Git runs a clean filter only when it has to compare contents, so the file times must not match
  // the index.
  copied.age(copied.dir)
  expect(await gitState(copied.dir)).toMatchObject({ changed: 0 })
  expect(await status(copied.dir)).toMatchObject({ changed: 0 })
  expect(existsSync(copied.trace)).toBe(false)
  // The counterpart: a plain status does run the command, so the missing trace above means
  // something. It comes last because the trace file stays.
  await runProcess('git', ['status'], { cwd: copied.dir })
  expect(existsSync(copied.trace)).toBe(true)
})

// With `-c filter.x=y.clean=` git would set "filter.x" to "y.clean=" and leave the real filter on.
// So the status is refused, and `gitState` returns null.
testWith('git')('a filter that cannot be turned off keeps git from running', async () => {
  const { dir, trace, command, append, age } = setUp('x=y')
  append('config', `[filter "x=y"]\nclean = "${command}"`)
  age(dir)
  expect([await gitState(dir), existsSync(trace)]).toEqual([null, false])
  await runProcess('git', ['status'], { cwd: dir })
  expect(existsSync(trace)).toBe(true)
})

testWith('git')('a missing object is not fetched', async () => {
  const { dir, git, trace, append } = setUp()
  const blob = git(dir, 'rev-parse', 'HEAD:a.md').trim()
  // A loose object lies in a folder named after the first two characters of its hash.
  rmSync(path.join(dir, '.git/objects', blob.slice(0, 2), blob.slice(2)))
  append('config', '[core]\nrepositoryFormatVersion = 1\n[extensions]\npartialClone = origin')
  append(
    'config',
    `[core]\nsshCommand = "touch ${trace};"\n[remote "origin"]\nurl = ssh://a/b\npromisor = true`,
  )
  // The option `-l` prints file sizes, for which git needs the missing blob.
  const args = ['ls-tree', '-l', 'HEAD']
  await gitOutput(args, dir)
  expect(existsSync(trace)).toBe(false)
  await runProcess('git', args, { cwd: dir })
  expect(existsSync(trace)).toBe(true)
})
