/*
 * Runs the whole check on real folders, from recorded lessons to written files, posts and cards,
 * with a fixed answer in place of the AI. Each `setUp` makes one project whose `run` can be called
 * repeatedly: the set of lessons on cards and the state saved in the project carry over, which is
 * what the tests of later runs rely on. A run does not wait for its cards, so after an approval a
 * test must wait for the post before it reads files.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync, statSync } from 'node:fs'
import path from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { writeFiles } from '@pelmoria/stand-ins/idle-repository'
import { expect, test, vi } from 'vitest'
import { checkContext } from '../../../testing/check-context'
import { tempFolderOutsideGit } from '../../../testing/temp-db'
import { testWith } from '../../../testing/test-with'
import { LESSONS, LIB } from '../../lessons'
import type { CheckContext } from '../check-definition'
import { runEvolve } from './run-evolve'

/**
 * An append to a rules file, which is written without a card, and a file that runs, which needs
 * one.
 */
const RULE = { file: 'AGENTS.md', find: '', replace: '- 규칙' }
const SCRIPT = { file: 'scripts/check.sh', content: '#!/bin/sh\n' }

/** A project with two lessons, for which the AI proposes these changes. */
const setUp = (...changes: object[]) => {
  // Outside git no lesson can be tracked. Inside a checkout with tracked lessons every rule would
  // wait on a card.
  const dir = tempFolderOutsideGit()
  const addLesson = (name: string) => writeFiles(dir, { [LESSONS + name]: `- lesson: ${name}\n` })
  for (const name of ['a.md', 'b.md']) addLesson(name)
  // The change is spread last, so a test can replace the `lessons` given here.
  const drafts = changes.map((change) => ({
    title: '제목',
    why: '까닭',
    lessons: ['a.md', 'b.md'],
    ...change,
  }))
  // The braces before the fence make the text from the first "{" to the last "}" invalid JSON, so
  // the answer is only understood if the fenced block is tried first.
  const ask = vi.fn<CheckContext['ask']>(
    async () => `{보세요}\n\`\`\`json\n${JSON.stringify({ changes: drafts })}\n\`\`\``,
  )
  const { context, ...record } = checkContext(dir, { ask })
  // Shared by all runs of this project, as `runEvolve` expects of its caller.
  const onCard = new Set<string>()
  return {
    ...record,
    dir,
    ask,
    context,
    addLesson,
    // Waits one turn of the event loop first, so that an approval, decline or interruption just
    // before it has taken its lessons off `onCard` when the run starts.
    run: () => nextTurn().then(() => runEvolve(context, onCard)),
    read: (file: string) => readFileSync(path.join(dir, file), 'utf8'),
  }
}

// Three of the seven drafts are written. The second has the same `find` as the first, the fourth
// names only one known lesson ("a.md" twice, "z.md" unknown), README.md is no target, and the last
// repeats the skill file. The third survives because appends never conflict.
test('rules and skills are written at once, and drafts that break a rule are dropped', async () => {
  const skill = { file: '.claude/skills/a/SKILL.md', content: '---\ndescription: a\n---\n```sh\nls\n```' }
  const { dir, run, read, ask, posts, cards } = setUp(
    { file: 'AGENTS.md', find: '- 옛 규칙', replace: '- 새 규칙' },
    { file: 'AGENTS.md', find: '- 옛 규칙', replace: '- 같은 자리' },
    { file: 'AGENTS.md', find: '', replace: '- 끝' },
    { file: 'AGENTS.md', find: '', replace: '- 근거 하나', lessons: ['a.md', 'a.md', 'z.md'] },
    { file: 'README.md', content: 'a' },
    skill,
    { ...skill, content: '---\ndescription: b\n---\n' },
  )
  writeFiles(dir, { 'AGENTS.md': '- 옛 규칙\n', 'lint/a.js': '' })
  await run()
  // The text pins the end of the lessons and the start of the snapshot: a placeholder for the
  // missing CLAUDE.md, no heading for absent configs, and names only for `lint/`.
  expect(ask.mock.calls[0]).toEqual([
    expect.stringContaining(
      '### b.md\n- lesson: b.md\n\n# CURRENT RULE FILES\n## AGENTS.md\n- 옛 규칙\n\n\n## CLAUDE.md\n(없음)\n\n## lint/ (read a file if you need it)\na.js\n',
    ),
    { cwd: dir },
  ])
  // CLAUDE.md appears although no draft names it. The lesson has a single status line with the
  // first file, though three written changes rest on it.
  expect(['AGENTS.md', 'CLAUDE.md', skill.file, `${LESSONS}a.md`].map(read)).toEqual([
    '- 새 규칙\n- 끝\n',
    '@AGENTS.md\n',
    skill.content,
    '- lesson: a.md\n- 상태: 반영됨 (2026-06-01, AGENTS.md)\n',
  ])
  expect([posts.length, cards]).toEqual([3, []])
  // The last diff row is two spaces: the final line end gives an empty last line, shown as
  // context.
  expect(posts[0]?.split('\n\n')).toEqual([
    '교훈 정리 · 가게: 제목 — AGENTS.md을(를) 고쳤어요',
    '까닭',
    '근거: 반복된 교훈 2개',
    'CLAUDE.md도 만들었어요 (`@AGENTS.md` 한 줄 — Claude Code는 CLAUDE.md를 읽어요)',
    '```\n- - 옛 규칙\n+ - 새 규칙\n  \n```',
  ])
  // The skill contains a fence of three backquotes, so the one around it needs four.
  expect(posts[2]).toContain(`\`\`\`\`\n${skill.content}\n\`\`\`\``)
})

// The signature is saved only after an answer. The first run fails and saves nothing, the second
// asks again, the third finds the same lessons and stays silent: two calls. An empty list of
// changes counts as an answer too.
test('the AI is asked once about each set of lessons, and again after a failure', async () => {
  const { run, ask, addLesson, posts } = setUp()
  ask.mockRejectedValueOnce(new Error('30분 안에 끝나지 않았어요'))
  await expect(run()).rejects.toThrow('가게: 30분 안에 끝나지 않았어요')
  await run()
  await run()
  expect(ask).toHaveBeenCalledTimes(2)
  addLesson('c.md')
  await run()
  expect([ask.mock.calls.length, posts]).toEqual([3, []])
})

// A folder takes the place of the file evolve.json, so the first project fails. `runEvolve`
// collects such errors and throws them after the loop, which is why the second project is still
// written.
test('a project that cannot be written does not keep the next from its turn', async () => {
  const { dir, context, run, read } = setUp(RULE)
  const broken = setUp().dir
  writeFiles(broken, { [`${LIB}/evolve.json/a`]: '' })
  context.projects = () => [broken, dir].map((one, index) => ({ name: `p${index}`, dir: one }))
  await expect(run()).rejects.toThrow(/^p0: /)
  expect(read('AGENTS.md')).toBe('- 규칙\n')
})

// The post goes out before the lessons are closed, so a failure there cannot hide a change that is
// already on disk.
test('a rule that was written is reported, even if its lessons cannot be settled', async () => {
  const long = `${'a'.repeat(250)}.md` // the name has no room for the suffix of a temporary file
  const { run, read, posts, addLesson } = setUp({ ...RULE, lessons: ['a.md', long] })
  addLesson(long)
  await run()
  expect(posts[0]).toContain('AGENTS.md을(를) 만들었어요')
  expect(read(LESSONS + long)).toBe(`- lesson: ${long}\n`)
})

// In the second run "a.md" and "b.md" are on a card, which leaves only "c.md". One lesson is below
// the minimum, so the AI is not asked.
test('a file that runs is written as approved, and its lessons wait until then', async () => {
  const { dir, run, read, ask, addLesson, posts, cards } = setUp(SCRIPT)
  await run()
  addLesson('c.md')
  await run()
  expect([ask.mock.calls.length, existsSync(path.join(dir, 'scripts'))]).toEqual([1, false])
  expect(cards[0]?.summary).toMatch(/만들까요\?\n\n실행되는 파일이에요.*2개\n\n#!\/bin\/sh\n$/s)
  cards[0]?.approve({ ...SCRIPT, base: null, content: '#!/bin/bash\n' })
  await vi.waitUntil(() => posts.length)
  expect([posts[0], read(SCRIPT.file)]).toEqual([
    '교훈 정리 · 가게: scripts/check.sh을(를) 고쳤어요.',
    '#!/bin/bash\n',
  ])
  // A script must be executable to be of use; the mask drops the bits for the file type.
  expect(statSync(path.join(dir, SCRIPT.file)).mode & 0o777).toBe(0o755)
  expect(read(`${LESSONS}b.md`)).toContain('반영됨')
})

// The rule names only "b.md" and "c.md", yet the tracked "a.md" is enough for a card, since the AI
// read all three. `git add` suffices without a commit, because `git ls-files` lists the index.
testWith('git')('rules wait for a card while a lesson may have come with the repository', async () => {
  const { dir, run, read, posts, cards, addLesson } = setUp({ ...RULE, lessons: ['b.md', 'c.md'] })
  addLesson('c.md')
  const git = (...args: string[]) => execFileSync('git', args, { cwd: dir, stdio: 'pipe' })
  git('init')
  git('add', `${LESSONS}a.md`)
  await run()
  expect([existsSync(path.join(dir, 'AGENTS.md')), posts, cards.length]).toEqual([false, [], 1])
  cards[0]?.approve()
  await vi.waitUntil(() => posts.length)
  expect(read('AGENTS.md')).toBe('- 규칙\n')

  // Being in a repository is not enough: with no tracked lesson the rule is written at once.
  const own = setUp(RULE)
  execFileSync('git', ['init'], { cwd: own.dir, stdio: 'pipe' })
  await own.run()
  expect([own.posts.length, own.cards]).toEqual([1, []])
})

// The card was made when the file did not exist, so any content now counts as a change. The
// refusal also clears the saved signature; without that the second run would see the same lessons
// and make no new card.
test('a file that changed under its card is left, and the next run asks again', async () => {
  const { dir, run, read, posts, cards } = setUp(SCRIPT)
  await run()
  writeFiles(dir, { [SCRIPT.file]: 'mine' })
  cards[0]?.approve()
  await run()
  expect([read(SCRIPT.file), cards.length]).toEqual(['mine', 2])
  expect(posts).toEqual([
    '가게: 반영하지 못했어요 — 그사이 파일이 바뀌었어요. 다음 정리 때 다시 만들어 볼게요',
  ])
})

// An interrupted card leaves the lessons unmarked, but the signature saved before it still
// matches, so there is no second card in that case either.
test.each([
  ['decline', '- 상태: 거절됨 (2026-06-01)\n'],
  ['interrupt', ''],
] as const)('the lessons after a card ends by "%s"', async (end, status) => {
  const { run, read, cards } = setUp(SCRIPT)
  await run()
  cards[0]?.[end]()
  await run()
  expect([read(`${LESSONS}a.md`), cards.length]).toEqual([`- lesson: a.md\n${status}`, 1])
})
