/*
 * Tests how a project's declarations and its job log are read, using real folders, links and git
 * repositories. Declarations come from the default branch if it has them and otherwise from the
 * folder; `ref` in the result tells which, with null for the folder. `read` prepares the reader
 * before it reads, and tests that pass the same reader again also check that it notices changes in
 * the repository.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { DECLARATIONS, declare } from '../../../testing/checks-engine'
import { tempFolder, tempFolderOutsideGit } from '../../../testing/temp-db'
import { testWith } from '../../../testing/test-with'
import { lastByEvent, readLog } from './declared-log'
import { DeclaredReader } from './declared-reader'

/**
 * Resolved, so that the expected paths also match on Windows, where this gets a drive letter.
 */
const HOME = path.resolve('/home/me')
const read = async (dir: string, reader = new DeclaredReader(HOME)) => {
  const project = { name: '가게', dir }
  await reader.prepare([project])
  return reader.readDeclared(project)
}
const withStep = (change: object) => ({
  ...DECLARATIONS,
  automations: [{ ...DECLARATIONS.automations[0], ...change }],
})

// The scripts are paths that are not plain relative ones, a file that does not exist, and
// arguments with double spaces, options, shell characters or a line break. The last text holds
// only an invisible character. Both events remain each time, so a bad step does not spoil the rest
// of the declaration.
test.each([
  ...['up.sh', './bin/up.sh', 'bin/../bin/up.sh', '/bin/sh', 'bin/gone.sh'].map((rerun) => ({ rerun })),
  ...['bin/up.sh  now', 'bin/up.sh --force', 'bin/up.sh a;b', 'bin/up.sh a\n'].map((rerun) => ({ rerun })),
  { title: '가'.repeat(61) },
  { after: 'unknown' },
  { id: 'Store' },
  { about: '\u200b' },
])('a step with %o is dropped', async (change) => {
  expect(await read(declare(tempFolderOutsideGit(), withStep(change)))).toMatchObject({
    events: { length: 2 },
    steps: [],
  })
})

test.each(['../jobs', '/var/jobs', '~/.././jobs', '~//jobs', undefined])(
  'the log %s declares nothing',
  async (log) => {
    expect((await read(declare(tempFolderOutsideGit(), { ...DECLARATIONS, log }))).events).toEqual([])
  },
)

test('the folder is read where there is no default branch, and its script must lie inside', async () => {
  const dir = declare(tempFolderOutsideGit(), { ...withStep({ title: ' 스토어\n올리기 ' }), log: '~/logs/a' })
  // The line break and the outer spaces of the title are cleaned up, and '~/' in the log path
  // becomes the home folder.
  expect((await read(dir)).steps).toMatchObject([
    { title: '스토어 올리기', ref: null, sub: '', log: path.join(HOME, 'logs', 'a') },
  ])
  rmSync(path.join(dir, 'bin'), { recursive: true })
  // The script exists behind the link, but its real place is in another project, so the step is
  // dropped. 'junction' matters only on Windows, where it needs no special rights.
  symlinkSync(path.join(declare(tempFolder()), 'bin'), path.join(dir, 'bin'), 'junction')
  expect((await read(dir)).steps).toEqual([])
})

/** A repository with a default branch. */
const openRepository = () => {
  const root = tempFolder()
  // The identity is given here because a commit needs one and the person's settings are ignored.
  const git = (...args: string[]) =>
    execFileSync('git', ['-C', root, '-c', 'user.name=a', '-c', 'user.email=a@example.com', ...args], {
      env: { PATH: process.env.PATH, GIT_CONFIG_NOSYSTEM: '1' }, // ignores the person's git settings
      stdio: 'pipe',
      encoding: 'utf8',
    })
  // Commits only the given files and moves the remote branch to that commit, without any remote.
  // `--allow-empty` lets a call without files make a commit too.
  const publish = (...files: string[]) => {
    git('add', '--', ...files)
    git('commit', '--allow-empty', '-m', 'a')
    git('update-ref', 'refs/remotes/origin/main', 'HEAD')
  }
  git('init')
  // Names the default branch. It points to a ref that does not exist until the first `publish`.
  git('symbolic-ref', 'refs/remotes/origin/HEAD', 'refs/remotes/origin/main')
  return { root, git, publish }
}

test('the default branch holds over the folder, from the commit on that has the file', async () => {
  const { root, git, publish } = openRepository()
  const dir = declare(path.join(root, 'apps/shop'))
  const reader = new DeclaredReader(HOME)

  // The branch now exists but lacks the declaration, so the folder still counts.
  publish()
  expect((await read(dir, reader)).steps).toMatchObject([{ ref: null }])
  // From here on the branch decides. It has no script yet, so the step is missing although the
  // folder has the script.
  publish('apps/shop/.pelmoria')
  expect(await read(dir, reader)).toMatchObject({ events: { length: 2 }, steps: [] })
  publish('.')
  // An edit that is not published has no effect: the title stays the published one.
  declare(dir, withStep({ title: '고치는 중' }))
  expect((await read(dir, reader)).steps).toMatchObject([
    { title: '스토어', ref: 'origin/main', sub: 'apps/shop/' },
  ])

  // The padding alone is 64 KiB, and a published declaration of this size gives no events.
  declare(dir, { ...DECLARATIONS, padding: 'x'.repeat(65_536) })
  publish('.')
  // Moves the branch from its own file into `packed-refs`, where the reader must notice the new
  // commit too.
  git('pack-refs', '--all')
  // The folder gets a small, valid declaration again, so the empty result can only come from the
  // branch.
  declare(dir)
  expect((await read(dir, reader)).events).toEqual([])
})

test('a partial clone is read as far as its files are there', async () => {
  const { root, git, publish } = openRepository()
  const dir = declare(root)
  publish('.')
  // Deletes the content of one file from git's store but leaves its entry in the commit, as in a
  // partial clone. Git names the object's folder after the first two digits of the hash; `trim`
  // removes the line break of the output.
  const remove = (file: string) => {
    const blob = git('rev-parse', `HEAD:${file}`)
    rmSync(path.join(root, '.git/objects', blob.slice(0, 2), blob.slice(2).trim()))
  }
  // The commit still lists the script, which is enough for the step. Without the declaration's
  // content, below, the reader falls back to the folder.
  remove('bin/up.sh')
  expect((await read(dir)).steps).toMatchObject([{ title: '스토어', ref: 'origin/main' }])
  remove('.pelmoria/automations.json')
  expect((await read(dir)).steps).toMatchObject([{ title: '스토어', ref: null }])
})

testWith('/bin/sh')('git is not started for a folder outside of it', async () => {
  const bin = tempFolder()
  writeFileSync(path.join(bin, 'git'), '#!/bin/sh\n: > "$0.asked"\n', { mode: 0o755 })
  vi.stubEnv('PATH', bin)
  onTestFinished(() => void vi.unstubAllEnvs())
  expect((await read(declare(tempFolderOutsideGit()))).events).toHaveLength(2)
  expect(existsSync(path.join(bin, 'git.asked'))).toBe(false)
})

test('an event belongs to the first project that declares it', () => {
  const older = declare(tempFolderOutsideGit(), { log: 'a', events: DECLARATIONS.events.slice(0, 1) })
  const all = new DeclaredReader(HOME).readAllDeclared([
    { name: 'older', dir: older },
    { name: 'younger', dir: declare(tempFolderOutsideGit()) },
  ])
  // Both declare 'release', and the older project comes first in the list, so the younger one
  // keeps only 'upload'.
  expect(all).toMatchObject({
    events: [
      { id: 'release', project: 'older' },
      { id: 'upload', project: 'younger' },
    ],
    steps: [],
  })
})

test('a log gives the newest valid line of each event within its tail', () => {
  const file = path.join(tempFolder(), 'jobs.jsonl')
  // The padding makes the 'cut' line longer than the 256 KiB tail. So the tail begins inside it:
  // 'old' is not read, and the rest of 'cut' is no valid JSON.
  const lines = [
    { event: 'old', ok: true, at: 1 },
    { event: 'cut', ok: true, at: 1, padding: 'x'.repeat(262_144) },
    { event: 'a', ok: true, at: 2 },
    { event: 'a', ok: false, at: 2, version: 'no version' },
    { event: 'a', ok: true, at: 1 },
    { event: 'b', ok: true, at: 1.5, version: '1.0' },
    ...[0, -1, '9', 100_000].map((at) => ({ event: 'c', ok: true, at })),
  ]
  writeFileSync(file, lines.map((line) => JSON.stringify(line)).join('\n'))
  // Of two lines for 'a' with the same time, the later one wins, and its invalid version gives way
  // to the exit code. Seconds become milliseconds, so 1.5 is 1500. 'c' is absent: its times are
  // not positive, not a number, or more than a day ahead of `now`.
  expect(Object.fromEntries(lastByEvent(readLog(file, 10_000)))).toEqual({
    a: { ok: false, at: 2000, detail: 'exit 1' },
    b: { ok: true, at: 1500, detail: '1.0' },
  })
  expect([readLog(`${file}.gone`, 0), readLog(path.dirname(file), 0)]).toEqual([[], []])
})
