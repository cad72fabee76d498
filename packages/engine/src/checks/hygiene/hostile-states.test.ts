// States of a repository in which a careless cleanup would delete data that exists nowhere else.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  appendFileSync,
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { idleRepository, writeFiles } from '@pelmoria/stand-ins/idle-repository'
import { beforeAll, beforeEach, expect, onTestFinished, vi } from 'vitest'
import { checkContext } from '../../../testing/check-context'
import { testWith } from '../../../testing/test-with'
import { runHygiene } from './run-hygiene'

const test = testWith('git', '/proc', '/bin/sleep')
vi.setConfig({ testTimeout: 60_000 })

/**
 * Everything that a test changes. Each test gets a fresh copy at the same path.
 */
let root: string
let template: string
let repository: ReturnType<typeof idleRepository>
/** A work tree that may be removed. */
let tree: string
/** The work tree's own folder in ".git/worktrees". */
let own: string

beforeAll(() => {
  const folder = realpathSync(mkdtempSync(path.join(tmpdir(), 'pelmoria-')))
  root = path.join(folder, 'root')
  template = path.join(folder, 'template')
  tree = path.join(root, 'tree')
  own = path.join(root, 'main/.git/worktrees/tree')
  repository = idleRepository(path.join(root, 'main'), {
    '.gitignore': 'target\ndist\nnode_modules\n.env\nnotes/\n',
    'Cargo.toml': '',
    'src/a.md': 'one',
  })
  repository.addWorktree('tree')
  writeFiles(tree, { 'dist/app.js': '', 'node_modules/a/index.js': '' })
  // The main repository and the linked work tree refer to each other by full paths, so the layout
  // is built at its final place, moved away, and later copied back to that place.
  renameSync(root, template)
  // Vitest calls the returned function after the last test.
  return () => rmSync(folder, { recursive: true, force: true })
})

beforeEach(() => {
  rmSync(root, { recursive: true, force: true })
  cpSync(template, root, { recursive: true, verbatimSymlinks: true })
})

const git = (dir: string, ...args: string[]) => repository.git(dir, ...args).trim()
/**
 * An empty commit needs no changed file, so the work tree stays clean and only the history
 * differs.
 */
const commit = (dir: string, text = 'Only here') => git(dir, 'commit', '--allow-empty', '-m', text)
/**
 * Contacts no remote. It moves the remote-tracking ref by hand, which is enough for `rev-list
 * --not --remotes` to count 0 commits.
 */
const push = () => git(tree, 'update-ref', 'refs/remotes/origin/tree', 'HEAD')
/** Runs a git command that stops half-way with an error. */
const stops = (...args: string[]) => expect(() => git(tree, ...args)).toThrow()
/**
 * The new text has 3 bytes like the old "one", so the size gives nothing away. The rename puts
 * another file in its place.
 */
const edit = () => {
  writeFiles(root, { edited: 'two' })
  renameSync(path.join(root, 'edited'), path.join(tree, 'src/a.md'))
}

/** Clones the repository and adds a commit to the clone. */
const clone = (dir: string, ...options: string[]) => {
  git(root, 'clone', ...options, 'main', dir)
  // The extra commit exists only in the clone. A bare clone has no work tree to commit in.
  if (!options.includes('--bare')) commit(dir)
}

/**
 * The program sleeps for 600 seconds, longer than a test may take. Waiting for "spawn" ensures
 * that it exists before the check looks for users of the folder.
 */
const run = async (program: string, cwd: string) => {
  const child = spawn(program, ['600'], { cwd })
  onTestFinished(() => void child.kill())
  await once(child, 'spawn')
}

/**
 * Starts the copy with "/" as its working folder, so only the location of the program file ties it
 * to `folder`.
 */
const runFrom = async (folder: string) => {
  mkdirSync(folder, { recursive: true })
  copyFileSync('/bin/sleep', path.join(folder, 'app'))
  await run(path.join(folder, 'app'), '/')
}

/** Commits two changes. The first one becomes empty when it is applied again. */
const twoCommits = () => {
  for (const text of ['one', 'two']) commit(tree, text)
  push()
  return ['HEAD~1', 'HEAD']
}

/** Updates git's index, with old file times. */
const refreshIndex = () => {
  // The times must change before the refresh, so that the index records the old ones.
  repository.age(root)
  git(tree, 'update-index', '--refresh')
}

/**
 * Each entry puts the work tree into one state that must keep it, and its name completes the test
 * title. Many entries also call `push`, so that an unpushed commit is not the reason the tree
 * stays.
 */
const TREES: Record<string, () => unknown> = {
  'a clone in its build output': () => clone(path.join(tree, 'dist/site')),
  'a clone deep in its packages': () => clone(path.join(tree, 'node_modules/@a/b/c')),
  'a bare repository in its build output': () => clone(path.join(tree, 'dist/backup'), '--bare'),
  "another clone's repository in its build output": () =>
    clone(path.join(root, 'clone'), '--separate-git-dir', path.join(tree, 'dist/store')),
  'a repository that was begun in a committed folder': () => {
    git(path.join(tree, 'src'), 'init')
    commit(path.join(tree, 'src'))
  },
  "another repository's work tree in its build output": () => {
    clone(path.join(root, 'other'))
    git(path.join(root, 'other'), 'worktree', 'add', path.join(tree, 'dist/site'))
  },
  'a work tree in its build output that has lost its link': () => {
    git(tree, 'worktree', 'add', 'dist/site')
    // Now the folder looks like plain build output. Only the record in the main repository's
    // ".git/worktrees" still points to it.
    rmSync(path.join(tree, 'dist/site/.git'))
  },
  'a submodule without a name': () => {
    clone(path.join(tree, 'lib'))
    git(tree, 'add', 'lib')
    commit(tree)
    push()
    // There is no ".gitmodules" either, so only the index entry with mode 160000 still shows a
    // submodule.
    rmSync(path.join(tree, 'lib/.git'), { recursive: true })
  },
  "a submodule's repository that another branch needs": () => clone(path.join(own, 'modules/lib'), '--bare'),
  'a half-done pick of several commits': () => {
    stops('cherry-pick', ...twoCommits())
    // Ends the pick of the first commit, which removes `CHERRY_PICK_HEAD`. The "sequencer" folder
    // stays for the second commit and is then the only sign.
    commit(tree)
    push()
    expect(existsSync(path.join(own, 'CHERRY_PICK_HEAD'))).toBe(false)
  },
  'a half-done revert': () => {
    stops('revert', ...twoCommits())
    commit(tree)
    push()
  },
  'a half-done rebase': () => stops('rebase', '--exec', 'false', '--root'),
  'half-applied mails': () => {
    // The patch changes a file "b" that the work tree does not have, so `git am` stops half-way.
    writeFiles(root, {
      mails:
        'From a\nFrom: a <a@example.com>\nSubject: a\n\ndiff --git a/b b/b\n--- a/b\n+++ b/b\n@@ -1 +1 @@\n-a\n+b\n',
    })
    stops('am', path.join(root, 'mails'))
  },
  'a merge that is not committed': () => {
    commit(path.join(root, 'main'))
    // The strategy "ours" leaves the files as they are and rules out a fast-forward. A status
    // shows no change, and only `MERGE_HEAD` tells of the merge.
    git(tree, 'merge', '--no-commit', '--strategy=ours', 'main')
  },
  'a bisection': () => git(tree, 'bisect', 'start'),
  'git at work': () => writeFiles(own, { 'index.lock': '' }),
  'a commit that only its log holds': () => {
    git(tree, 'checkout', '--detach')
    commit(tree)
    git(tree, 'checkout', 'tree')
  },
  'a commit that only its own ref holds': () => {
    // `commit-tree` moves no branch. Refs under "refs/worktree" belong to a single work tree and
    // go away with it.
    git(tree, 'update-ref', 'refs/worktree/kept', git(tree, 'commit-tree', '-m', 'a', 'HEAD^{tree}'))
  },
  'a commit that a reset took off, without logs': () => {
    git(tree, 'config', 'core.logAllRefUpdates', 'false')
    rmSync(path.join(root, 'main/.git/logs'), { recursive: true })
    rmSync(path.join(own, 'logs'), { recursive: true })
    commit(tree)
    // The reset notes the old commit in `ORIG_HEAD`, in the work tree's own git folder. With the
    // logs gone, no other name leads to it.
    git(tree, 'reset', '--hard', 'HEAD~')
  },
  'a commit that was not pushed': () => commit(tree),
  'a commit that was not pushed, without a branch': () => {
    git(tree, 'checkout', '--detach')
    commit(tree)
  },
  'a branch without a commit': () => git(tree, 'symbolic-ref', 'HEAD', 'refs/heads/new'),
  'a change that a broken file monitor hides': () => {
    // The monitor answers with a token and no paths, which tells git that no file has changed.
    writeFileSync(path.join(root, 'monitor'), '#!/bin/sh\nprintf "1\\0"\n', { mode: 0o755 })
    git(tree, 'config', 'core.fsmonitor', path.join(root, 'monitor'))
    git(tree, 'update-index', '--fsmonitor')
    git(tree, 'update-index', '--fsmonitor-valid', 'src/a.md')
    edit()
    expect(git(tree, 'status', '--porcelain')).toBe('')
  },
  'a new file that a cache of untracked files hides': () => {
    git(tree, 'config', 'core.untrackedCache', 'true')
    refreshIndex()
    // Lets git store its cache of untracked files before the new file appears.
    for (let i = 0; i < 2; i++) git(tree, 'status')
    writeFiles(tree, { 'src/new.md': '' })
  },
  'a change of the same size and time': () => {
    // With these two settings git ignores the change time and most other file details. Since
    // `edit` keeps the size and `clean` makes the times old again, the index seems to match.
    git(tree, 'config', 'core.trustctime', 'false')
    git(tree, 'config', 'core.checkStat', 'minimal')
    refreshIndex()
    edit()
  },
  'a new file that the settings hide': () => {
    git(tree, 'config', 'status.showUntrackedFiles', 'no')
    writeFiles(tree, { 'new.md': '' })
  },
  'results that a filter keeps out of commits': () => {
    // The filter passes on only the first 3 bytes. After the append below, the file still becomes
    // "one" for git, so status reports nothing, although the results are in no commit.
    git(tree, 'config', 'filter.strip.clean', 'head -c 3')
    writeFiles(tree, { '.gitattributes': '*.md filter=strip\n' })
    git(tree, 'add', '.')
    commit(tree)
    push()
    appendFileSync(path.join(tree, 'src/a.md'), ' and its results')
    git(tree, 'add', '.')
    expect(git(tree, 'status', '--porcelain')).toBe('')
  },
  'ignored notes': () => writeFiles(tree, { 'notes/target/a.md': '' }),
  'a link in place of its packages': () => {
    rmSync(path.join(tree, 'node_modules'), { recursive: true })
    // The ignore pattern also matches a link, but git lists a link without a final slash, so
    // `rebuildable` refuses it.
    symlinkSync(path.join(root, 'main'), path.join(tree, 'node_modules'))
  },
  'a program that runs from its build output': () => runFrom(path.join(tree, 'dist')),
  'a program that works in it': () => run('/bin/sleep', path.join(tree, 'src')),
  'a clone in its place': () => {
    renameSync(tree, path.join(root, 'moved'))
    clone(tree)
    // Makes the clone's own commit look pushed. The main repository still lists a work tree at
    // this path, though another repository is there now.
    git(tree, 'update-ref', 'refs/remotes/origin/main', 'HEAD')
  },
}

/**
 * A function, because `root` has no value until `beforeAll` runs.
 */
const cache = () => path.join(root, 'main/target')

/**
 * The same idea for the build cache. The test has already filled the folder when an entry runs.
 */
const CACHES: Record<string, () => unknown> = {
  'a clone': () => clone(path.join(cache(), 'debug/build/site')),
  'a bare repository': () => clone(path.join(cache(), 'package/a/b/c/d'), '--bare'),
  'a work tree': () => git(tree, 'worktree', 'add', path.join(cache(), 'doc')),
  'a work tree that has lost its link': () => {
    git(tree, 'worktree', 'add', path.join(cache(), 'doc'))
    rmSync(path.join(cache(), 'doc/.git'))
  },
  'a program that runs from it elsewhere': () => runFrom(path.join(cache(), 'release')),
  'a program that works in it': () => run('/bin/sleep', path.join(cache(), 'debug')),
  'a link in its place': () => {
    renameSync(cache(), path.join(root, 'elsewhere'))
    symlinkSync(path.join(root, 'elsewhere'), cache())
  },
  'a clone, after an interrupted clear': () => {
    // The new name matches `TRASH` but not the ignore pattern "target". Git lists the folder as
    // untracked, and the second loop of `clearCaches` takes it up.
    renameSync(cache(), `${cache()}.pelmoria-trash-1`)
    clone(path.join(`${cache()}.pelmoria-trash-1`, 'site'))
  },
}

/** All paths in the folder. Does not follow links. */
const all = () => readdirSync(root, { recursive: true }).sort()

/**
 * Makes everything look long unused, then runs the check from the main work tree. Without the old
 * times, a tree written to within 7 days or a cache changed within 3 would stay for that reason
 * alone, and the cases would prove nothing. `before` is read after the preparation, so only the
 * check itself can cause a difference.
 */
const clean = async () => {
  repository.age(root)
  // Otherwise git would treat every file as changed right after the index was written.
  utimesSync(path.join(own, 'index'), new Date(), new Date(Date.now() - 20 * 86_400_000))
  const before = all()
  const { context, cards, posts } = checkContext(path.join(root, 'main'))
  await runHygiene(context, new Set())
  return { before, cards, posts }
}

// The counterpart to all cases below: it shows that the plain layout does get deleted, so there
// the prepared state is what prevents it.
test('without any of this, the cache goes at once and the work tree after its card', async () => {
  writeFiles(cache(), { 'CACHEDIR.TAG': '', 'debug/app': '' })
  commit(tree)
  // Leaves the first version of the commit in the log only. The work tree is still expected to go.
  git(tree, 'commit', '--amend', '--allow-empty', '-m', 'Amended')
  push()
  const { cards, posts } = await clean()
  expect([existsSync(cache()), existsSync(tree)]).toEqual([false, true])
  cards[0]?.approve()
  // The deletion goes on after `approve` returns, so the test waits for the message that reports
  // it.
  await vi.waitUntil(() => posts.length, 30_000)
  expect([posts, existsSync(tree)]).toEqual([[expect.stringContaining('1개를 지웠어요')], false])
})

test.each(Object.entries(TREES))('a work tree with %s stays', async (_, prepare) => {
  await prepare()
  const { before, cards } = await clean()
  expect([all(), cards]).toEqual([before, []])
})

test.each(Object.entries(CACHES))('a build cache with %s stays', async (_, prepare) => {
  // Comes before `prepare`, since some cases rename this folder. Together with "Cargo.toml" from
  // the template, the tag file makes it count as a Rust cache.
  writeFiles(cache(), { 'CACHEDIR.TAG': '', 'debug/app': '' })
  await prepare()
  const { before } = await clean()
  expect(all()).toEqual(before)
})
