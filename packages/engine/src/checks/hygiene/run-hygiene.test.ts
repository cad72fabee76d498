// Real repositories, in which a faulty check would remove something important.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  symlinkSync,
} from 'node:fs'
import path from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { idleRepository, writeFiles } from '@pelmoria/stand-ins/idle-repository'
import { expect, onTestFinished, vi } from 'vitest'
import { checkContext } from '../../../testing/check-context'
import { tempFolder, tempFolderOutsideGit } from '../../../testing/temp-db'
import { testWith } from '../../../testing/test-with'
import { LESSONS } from '../../lessons'
import { runProcess } from '../../process'
import type { CheckContext } from '../check-definition'
import { gitState } from './git-state'
import { runHygiene } from './run-hygiene'
import { survey } from './survey'
import { lsofProcesses } from './usage'

const test = testWith('git', '/proc', '/bin/sleep')
vi.setConfig({ testTimeout: 120_000 })
const SLOW = { timeout: 60_000 }
const GB = 1024 ** 3
/**
 * The Korean file name also shows that paths outside ASCII, which git may quote in its output,
 * arrive unchanged.
 */
const LESSON = `${LESSONS}20260101-120000-교훈.md`
/**
 * The setup's `.gitignore` covers `target`, so these files never show as new ones. The tag marks
 * the folder as a cache; the "no-tag" crate below keeps its `target`.
 */
const CACHE = { 'target/CACHEDIR.TAG': '', 'target/debug/app': '' }

const setUp = (more: Partial<CheckContext> = {}) => {
  // The hygiene code compares and reports real paths, so a temp folder that is reached through a
  // link would not match them.
  const root = realpathSync(tempFolder())
  const main = path.join(root, '본 폴더')
  const repository = idleRepository(main, {
    '.gitignore': 'target\nnode_modules\n.env\nnotes/\n',
    'Cargo.toml': '',
    '메뉴.md': '식빵\n',
  })
  const { context, ...record } = checkContext(main, more)
  // Shared by all runs of one setup, so that a later run knows which cards are still open.
  const onCard = new Set<string>()
  // With one repository, `run` uses its values in this order: before the caches are cleared, after
  // that, and for the warning about low space. So `run(50, 52)` means 2 GB were freed.
  return {
    ...repository,
    ...record,
    root,
    main,
    /** `free` are successive values of the free disk space. By default half of the disk is free. */
    run: (...free: number[]) =>
      runHygiene(context, onCard, async () => ({ free: (free.shift() ?? 50) * GB, total: 100 * GB, dev: 1 })),
    tree: (name: string, files: Record<string, string> = {}) => {
      const dir = repository.addWorktree(name)
      writeFiles(dir, files)
      return dir
    },
  }
}

/** Starts a process with this name in the folder. It ends with the test. */
const workIn = async (cwd: string, name: string) => {
  // Linux names a process after the path that started it, here the link, so a harmless sleep
  // passes for an editor or cargo. `argv0` stays "sleep" because a binary that holds several
  // commands picks one by it.
  const program = path.join(tempFolder(), name)
  symlinkSync('/bin/sleep', program)
  const child = spawn(program, ['600'], { cwd, argv0: 'sleep' })
  onTestFinished(() => void child.kill())
  // Without this wait, the check could list the processes before this one exists.
  await once(child, 'spawn')
}

/** All paths in the folder. Does not follow links. */
const allIn = (dir: string): string[] =>
  readdirSync(dir, { withFileTypes: true }).flatMap((entry) => {
    // For a link, `isDirectory()` is false: the link itself is listed, but not what it points to.
    const file = path.join(dir, entry.name)
    return [file, ...(entry.isDirectory() ? allIn(file) : [])]
  })

/**
 * The added slashes make a folder match itself and its contents, but no sibling whose name merely
 * starts the same: "a/target" drops "a/target/debug" and keeps "a/target.pelmoria-trash-1".
 */
const without = (files: string[], ...folders: string[]) =>
  files.filter((file) => !folders.some((folder) => `${file}/`.startsWith(`${folder}/`)))

test('of all the traps, only the approved work tree that holds nothing of its own goes', async () => {
  // Read anew at each run through `foldersInUse`, so paths can be added after the setup.
  const inUse: string[] = []
  const { root, main, git, tree, age, run, cards, posts } = setUp({ foldersInUse: () => inUse })
  const outside = path.join(root, 'outside')
  writeFiles(outside, { 'precious.md': '' })
  writeFiles(main, { [`${LESSONS}same.md`]: 'ours' })

  const clean = tree('다 쓴 폴더', { [LESSON]: '교훈', 'node_modules/a/index.js': '', 'target/app': '' })
  // Removing the work tree has to delete this link and not what is behind it. `outside` lies in
  // `root`, so the comparison at the end would show the loss.
  symlinkSync(outside, path.join(clean, 'node_modules/linked'))
  git(tree('a-unpushed'), 'commit', '--allow-empty', '-m', 'Only here')
  tree('b-env', { '.env': 'KEY=1' })
  tree('c-notes', { 'notes/생각.md': '' })
  // The ignore pattern `node_modules` has no trailing slash, so it matches a link too. The link
  // counts among the three trees with ignored files to keep, unlike the real folder in `clean`.
  symlinkSync(outside, path.join(tree('d-linked-modules'), 'node_modules'))
  tree('e-changed', { '메뉴.md': '바게트\n' })
  git(tree('f-hidden', { '메뉴.md': '바게트\n' }), 'update-index', '--skip-worktree', '메뉴.md')
  git(tree('g-assumed', { '메뉴.md': '바게트\n' }), 'update-index', '--assume-unchanged', '메뉴.md')
  tree('h-new', { '새 파일.md': '' })
  tree('i-deep-lesson', { [`${LESSONS}deep/a.md`]: '' })
  const linkedLesson = tree('j-linked-lesson', { [LESSON]: '' })
  // A link among the lessons is no lesson to move, so this tree counts as one with new files, like
  // the one whose lesson lies a folder deeper.
  symlinkSync(path.join(outside, 'precious.md'), path.join(linkedLesson, LESSONS, 'link.md'))
  tree('k-clash', { [`${LESSONS}same.md`]: 'theirs' })
  git(tree('l-bisect'), 'bisect', 'start')
  tree('m-submodule', { '.gitmodules': '' })
  await workIn(path.join(tree('n 일하는 중', { 'node_modules/a': '' }), 'node_modules'), 'editor')
  // The conversation's folder is given through a link, so it protects the work tree only if both
  // paths are resolved first.
  symlinkSync(tree('o-conversation'), path.join(root, 'shortcut'))
  inUse.push(main, path.join(root, 'shortcut'))
  git(main, 'worktree', 'lock', tree('p-locked'))
  // Git still lists the work tree at its old path, where there is no folder now, as with a disk
  // that is unplugged.
  renameSync(tree('q-unplugged'), path.join(root, 'elsewhere'))
  tree('r-recent')
  // Six days are 518,400 seconds, just inside the seven days of the expected text. The entry has
  // the form that `lastReflog` matches: the seconds after "> ", a zone and a tab.
  const sixDaysAgo = Math.round(Date.now() / 1000) - 6 * 86_400
  appendFileSync(
    path.join(main, '.git/worktrees/r-recent/logs/HEAD'),
    `0 0 a <a> ${sixDaysAgo} +0900\tcommit\n`,
  )
  age()
  const before = allIn(root)

  await run()
  // The first run may only offer: until the approval, every path is still there.
  expect(allIn(root)).toEqual(before)
  const [header, offer, offered, kept = ''] = cards[0]?.summary.split('\n') ?? []
  expect([header, offer, offered]).toEqual([
    '디스크 정리 · 가게',
    '- 지워도 잃는 게 없는 작업 폴더(worktree) 1개 — 승인하면 지워요. 브랜치는 남아요.',
    `  - ${clean} (다-쓴-폴더) · 교훈 1개는 본 폴더로 옮겨요`,
  ])
  // The order of the reasons is left open, so both sides are sorted. The counts add up to 18, one
  // for each tree from "a" to "r".
  expect(kept.replace('- 남긴 작업 폴더 18개: ', '').split(' · ').sort()).toEqual(
    [
      '올리지 않은 커밋 1',
      '지우면 안 되는 무시된 파일(.env 등) 3',
      '고친 파일 1',
      '숨긴 변경(skip-worktree·assume-unchanged) 2',
      '새 파일 3',
      '같은 이름의 교훈 1',
      '리베이스·머지 중 1',
      '서브모듈 1',
      '쓰는 중(대화·프로그램) 2',
      '잠김 1',
      '폴더 없음 1',
      '최근 7일 안에 씀 1',
    ].sort(),
  )

  // The answer names every folder in `root`, even the main one and `outside`. Only paths that the
  // card offered may be acted on.
  cards[0]?.approve({ worktrees: readdirSync(root).map((name) => path.join(root, name)) })
  await vi.waitUntil(() => posts.length, SLOW)
  expect(posts).toEqual([
    '디스크 정리 · 가게: 작업 폴더 1개를 지웠어요. 브랜치는 그대로예요.\n- 교훈 1개를 본 폴더로 옮겼어요.',
  ])
  // Besides the folder, git's own data about the work tree goes. The branch's ref is still in
  // `left`, so it has to survive. The lesson adds just one path, since "same.md" has already
  // created the lessons' folder.
  const left = [
    ...without(before, clean, path.join(main, '.git/worktrees/다-쓴-폴더')),
    path.join(main, LESSON),
  ]
  expect(allIn(root).sort()).toEqual(left.sort())
  expect(readFileSync(path.join(main, LESSON), 'utf8')).toBe('교훈')
})

test('an approval covers the chosen work trees, and each is judged again', async () => {
  const { tree, age, run, cards, posts } = setUp()
  // The third and fourth trees have a lesson of the same name. The third one's moves first, so the
  // fourth then clashes with it and stays, though both could be offered.
  const [written, entered, first, second, unchosen] = [
    tree('a'),
    tree('b'),
    tree('c', { [LESSON]: 'c' }),
    tree('d', { [LESSON]: 'd' }),
    tree('e'),
  ]
  age()
  await run()
  // These two change after the offer: one gets an ignored file that must not be lost, the other a
  // running program. With the clash that makes three kept; the unchosen tree is not counted.
  writeFiles(written, { '.env': '' })
  await workIn(entered, 'editor')
  cards[0]?.approve({ worktrees: [written, entered, first, second] })
  await vi.waitUntil(() => posts.length, SLOW)
  expect(posts[0]).toContain('\n- 다시 보니 남긴 것 3개: ')
  expect([written, entered, second, unchosen].every(existsSync)).toBe(true)
  expect(existsSync(first)).toBe(false)
})

test('a work tree is offered again after an interrupted card, and after a declined one only at another commit', async () => {
  const { main, git, tree, age, run, cards } = setUp()
  const dir = tree('a')
  age()
  const cardsAfter = async (action?: () => void) => {
    action?.()
    // Lets the closed card's handlers run first. They take its path out of `onCard` and remember a
    // decline, and the next run depends on both.
    await nextTurn()
    await run()
    return cards.length
  }
  // The second run adds no card while the first is open.
  expect([await cardsAfter(), await cardsAfter()]).toEqual([1, 1])
  expect(await cardsAfter(cards[0]?.interrupt)).toBe(2)
  expect(await cardsAfter(cards[1]?.decline)).toBe(2)
  git(dir, 'commit', '--allow-empty', '-m', 'More')
  // Makes the new commit count as pushed. Otherwise the work tree would be kept for it and could
  // not be offered.
  git(main, 'update-ref', 'refs/remotes/origin/a', 'refs/heads/a')
  // The commit has just written to the work tree's git folder, so it has to be aged again to count
  // as idle. The new HEAD gives it another key than the declined one.
  expect(await cardsAfter(age)).toBe(3)
})

test('lessons move neither into a bare repository nor through a link, and unknown use keeps all', async () => {
  const { root, main, git, tree, age } = setUp()
  // Empty lists mean that nothing is in use, whereas null below means that the use could not be
  // read.
  const idle = { now: Date.now(), procs: [], inUse: [] }
  const bare = path.join(root, 'bare.git')
  git(root, 'clone', '--bare', main, bare)
  git(bare, 'worktree', 'add', '../of-bare')
  writeFiles(path.join(root, 'of-bare'), { [LESSON]: '' })
  age(bare)
  // A bare repository has no work tree that could take the lesson, so it counts as an ordinary new
  // file.
  expect((await survey(path.join(root, 'of-bare'), idle))?.kept).toEqual({ untracked: 1 })

  tree('a', { [LESSON]: '' })
  age()
  expect((await survey(main, { ...idle, procs: null }))?.kept).toEqual({ unknown: 1 })
  expect((await survey(main, { ...idle, inUse: null }))?.kept).toEqual({ unknown: 1 })
  // A lesson copied to the main work tree would now pass through this link and land in the bare
  // repository.
  symlinkSync(bare, path.join(main, '.pelmoria'))
  expect((await survey(main, idle))?.kept).toEqual({ untracked: 1 })
})

test('work trees of a bare repository are cleaned like others', async () => {
  const { root, main, git, age } = setUp()
  const [bare, tree] = [path.join(root, 'bare.git'), path.join(root, 'of-bare')]
  git(root, 'clone', '--bare', main, bare)
  // A bare clone has no remote-tracking branches, so without this ref its commits would count as
  // not pushed.
  git(bare, 'update-ref', 'refs/remotes/origin/main', 'HEAD')
  git(bare, 'worktree', 'add', tree)
  writeFiles(tree, CACHE)
  age(root)
  const { context, cards, posts } = checkContext(bare)
  await runHygiene(context, new Set())
  // The cache goes without being asked about, while the work tree itself waits for the card.
  expect([existsSync(path.join(tree, 'target')), cards]).toEqual([false, [expect.anything()]])
  cards[0]?.approve()
  await vi.waitUntil(() => posts.length, SLOW)
  expect(existsSync(tree)).toBe(false)
})

testWith(
  'git',
  'git-lfs',
  '/proc',
)('files of git-lfs do not count as changed', async () => {
  const home = tempFolder()
  // The check starts git itself, and that git finds the filters through HOME.
  vi.stubEnv('HOME', home)
  onTestFinished(() => void vi.unstubAllEnvs())
  const lfs = { clean: 'git-lfs clean -- %f', smudge: 'git-lfs smudge -- %f', required: 'true' }
  const settings = Object.entries(lfs)
  writeFiles(home, { '.gitconfig': `[filter "lfs"]\n${settings.map((one) => one.join(' = ')).join('\n')}` })
  const { root, main, git, age, run, cards, posts } = setUp()
  // Gives the same filters to the setup's own git commands, so that these do not depend on the
  // file in HOME.
  const withLfs = settings.flatMap(([key, value]) => ['-c', `filter.lfs.${key}=${value}`])
  writeFiles(main, { '.gitattributes': '*.psd filter=lfs\n', 'logo.psd': 'a large picture' })
  git(main, ...withLfs, 'add', '.')
  git(main, 'commit', '-m', 'Logo')
  git(main, 'update-ref', 'refs/remotes/origin/main', 'HEAD')
  const dir = path.join(root, 'a')
  git(main, ...withLfs, 'worktree', 'add', dir)
  // Makes sure that the work tree has the picture and not git-lfs's pointer. Only then does the
  // file differ from the stored one, which is what the test needs.
  expect(readFileSync(path.join(dir, 'logo.psd'), 'utf8')).toBe('a large picture')
  age(root)
  await run()
  expect(cards).toHaveLength(1)
  cards[0]?.approve()
  await vi.waitUntil(() => posts.length, SLOW)
  expect(existsSync(dir)).toBe(false)
})

test('a work tree inside build output keeps the work tree and the cache around it', async () => {
  const { root, main, git, tree, age, run, cards } = setUp()
  writeFiles(main, CACHE)
  // One inner work tree lies in the `node_modules` of a linked work tree, the other in the main
  // one's cache. Each has a changed file, so neither may be offered itself.
  for (const [index, inner] of [`${tree('outer')}/node_modules`, `${main}/target/pages`].entries()) {
    git(main, 'worktree', 'add', '-b', `inner-${index}`, inner)
    writeFiles(inner, { '메뉴.md': 'Only here' })
  }
  age(root)
  const before = allIn(root)
  await run()
  expect([allIn(root), cards]).toEqual([before, []])
})

test('a leftover goes also when git ignores what is in it, but not when it was committed', async () => {
  const { root, main, git, run } = setUp()
  const [ignored, committed] = ['target.pelmoria-trash-1', 'target.pelmoria-trash-2']
  writeFiles(main, { '.gitignore': 'debug/\n', [`${committed}/a`]: '', [`${committed}/debug/app`]: '' })
  git(main, 'add', '.')
  // Taken between the two leftovers, so equality at the end means that the ignored one is gone and
  // the committed one is whole.
  const before = allIn(root)
  writeFiles(main, { [`${ignored}/debug/app`]: '' })
  await run()
  expect(allIn(root)).toEqual(before)
})

test('only idle build caches are cleared', async () => {
  const { root, main, git, tree, age, run, posts } = setUp()
  const crate = (name: string, files: Record<string, string> = { 'Cargo.toml': '', ...CACHE }) => {
    writeFiles(path.join(main, name), files)
    return path.join(main, name, 'target')
  }
  const idle = [crate('.'), crate('한글 상자')]
  const outside = crate('../outside')
  // Clearing this cache must remove the link and leave the folder behind it. In the next line,
  // `target` itself is the link, and that one stays.
  symlinkSync(outside, path.join(main, 'target/debug/link'))
  symlinkSync(outside, crate('linked', { 'Cargo.toml': '' }))
  crate('no-manifest', CACHE)
  crate('no-tag', { 'Cargo.toml': '', 'target/report.md': '' })
  // Needs `--force` because `target` is ignored. A cache with a tracked file is kept.
  git(main, 'add', '--force', path.join(crate('tracked'), 'debug/app'))
  const fresh = crate('fresh')
  const data = crate('data', { 'Cargo.toml': '', ...CACHE, 'target/debug/data/shop/app.db': '' })
  // Cargo in a work tree keeps its cache, but an editor does not: the main folder's caches are
  // expected to go.
  await workIn(tree('building', CACHE), 'cargo')
  await workIn(main, 'editor')
  age(root)
  // Written after the ageing. Overwriting a file leaves the times of its folders alone, so the
  // change in "data" shows only on the file itself, four levels down.
  writeFiles(fresh, { 'debug/app': 'new' })
  writeFiles(data, { 'debug/data/shop/app.db': 'new' })
  const before = allIn(root)

  await run(50, 52)
  expect(allIn(root)).toEqual(without(before, ...idle))
  expect(posts[0]?.split('\n')).toEqual([
    '디스크 정리 · 가게',
    '- 쉬고 있던 빌드 캐시 2곳을 지웠어요(약 2.0GB). 다시 빌드하면 생겨요.',
    '- 남긴 작업 폴더 1개: 쓰는 중(대화·프로그램) 1',
  ])
})

test('a clear that is killed twice is finished by the third run, which leaves all else', async () => {
  const { root, main, age, run, posts } = setUp()
  // Taken before the cache exists, so the last comparison requires that nothing of it remains,
  // under any name.
  const before = allIn(root)
  // With 302 files in the cache, two runs that each stop at their hundredth deletion leave some
  // for the third.
  const many = Array.from({ length: 300 }, (_, i) => [`target/debug/${i}`, ''])
  writeFiles(main, { ...CACHE, ...Object.fromEntries(many) })
  age(root)
  const { buildSync } = await import('esbuild')
  const script = path.join(tempFolder(), 'killed.cjs')
  // The process kills itself at its hundredth deletion.
  const contents = `import { runHygiene } from './run-hygiene'
    const files = require('node:fs/promises')
    const { rm } = files
    let count = 0
    files.rm = (...args) => (++count === 100 ? process.kill(process.pid, 'SIGKILL') : rm(...args))
    runHygiene({ projects: () => [{ name: 'a', dir: process.argv[2] }] }, new Set())`
  // The bundle lets plain node run the TypeScript code. It reads `rm` from the module object at
  // each call, so the replacement above takes effect. The native `better-sqlite3` cannot be
  // bundled and is found through NODE_PATH.
  buildSync({
    stdin: { contents, resolveDir: import.meta.dirname },
    bundle: true,
    platform: 'node',
    external: ['better-sqlite3'],
    outfile: script,
    logLevel: 'error',
  })
  for (let i = 0; i < 2; i++) {
    const env = {
      ...process.env,
      NODE_PATH: path.resolve(import.meta.dirname, '../../../../../node_modules'),
    }
    // A null code means that a signal ended the process. If it exited by itself, the clear was not
    // interrupted.
    expect(await runProcess(process.execPath, [script, main], { env })).toMatchObject({
      code: null,
      stderr: '',
    })
    // The cache is renamed before its files are deleted, so a kill never leaves half a `target`.
    // The second run goes on with the same leftover.
    expect(readdirSync(main).filter((name) => name.startsWith('target'))).toEqual([
      expect.stringMatching(/^target\.pelmoria-trash-\d+$/),
    ])
  }
  await run(50, 52)
  // The values suggest 2 GB freed, yet nothing is posted: finishing a leftover does not count as
  // clearing a cache.
  expect([allIn(root), posts]).toEqual([before, []])
})

test('a repository is handled once, other folders not at all, and low space is told once a day', async () => {
  const dirs = [tempFolderOutsideGit(), '/no/such/folder']
  const { main, tree, age, run, cards, posts } = setUp({
    projects: () => dirs.map((dir) => ({ name: 'a', dir })),
  })
  // One percent is free, but neither folder is in a repository, so no volume is looked at and no
  // warning comes.
  await run(1, 1, 1)
  expect(posts).toEqual([])

  mkdirSync(path.join(main, 'sub'))
  // Both folders belong to one repository, so one card is expected, not two.
  dirs.push(main, path.join(main, 'sub'))
  tree('a')
  age()
  // Exactly 10 of 100 GB is not yet low. 9.6 GB is, though the text rounds it to 10%, and the
  // second such run on the same day stays silent.
  await run(10, 10, 10)
  expect([cards.length, posts]).toEqual([1, []])
  for (let i = 0; i < 2; i++) await run(9.6, 9.6, 9.6)
  expect(posts).toEqual([
    '디스크 정리: 디스크 여유 공간이 10%(9.6GB)만 남았어요. 큰 파일이나 안 쓰는 폴더를 정리해 주세요.',
  ])
})

testWith('lsof', '/bin/sleep')(
  "lsof's Korean folders are read in the C locale; a list cut short is none",
  async () => {
    const cwd = path.join(realpathSync(tempFolder()), '한글 폴더')
    mkdirSync(cwd)
    await workIn(cwd, 'cargo')
    // Keeps the real output of lsof, so that it can be replayed below as if the process had been
    // killed.
    const output = { code: 1 as number | null, stdout: '', stderr: '' }
    const found = await lsofProcesses(async (program, args) =>
      Object.assign(
        output,
        await runProcess(program, args, { env: { PATH: process.env.PATH, LC_ALL: 'C' } }),
      ),
    )
    const places = expect.arrayContaining([cwd, realpathSync('/bin/sleep')])
    expect(found).toContainEqual({ command: 'cargo', places })
    // The text is complete, but without an exit code it may be cut short. A process missing from
    // the list would make its folder look idle, so the result has to be null.
    expect(await lsofProcesses(async () => ({ ...output, code: null }))).toBeNull()
  },
)

test('the short status of a folder', async () => {
  const { main, git, tree } = setUp()
  const dir = tree('가지', { '메뉴.md': '', 'new.md': '' })
  git(dir, 'commit', '--allow-empty', '-m', 'Ahead')
  git(dir, 'branch', '--set-upstream-to=main')
  expect(await gitState(dir)).toEqual({ branch: '가지', upstream: 'main', ahead: 1, behind: 0, changed: 2 })
  // Without a branch there is no upstream to compare with, so the counts are null and not 0.
  git(main, 'checkout', '--detach')
  expect(await gitState(main)).toEqual({
    branch: null,
    upstream: null,
    ahead: null,
    behind: null,
    changed: 0,
  })
  expect(await gitState('/no/such/folder')).toBeNull()
})
