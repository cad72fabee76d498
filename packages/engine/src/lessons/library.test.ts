/*
 * Tests the lesson library from both sides: through the engine's calls, and together with the
 * Python script that writes the lessons. The first test needs only files made by hand, while the
 * other two run the script and are therefore tied to python3 and git. Between them they fix which
 * files count as lessons, how closing one changes the file and the index, and that links are not
 * followed.
 */
import { readdirSync, readFileSync, realpathSync, symlinkSync } from 'node:fs'
import path from 'node:path'
import { idleRepository, writeFiles } from '@pelmoria/stand-ins/idle-repository'
import { expect, test } from 'vitest'
import { checksEngine, june } from '../../testing/checks-engine'
import { tempFolder } from '../../testing/temp-db'
import { testWith } from '../../testing/test-with'
import { runProcess } from '../process'
import {
  dropLesson,
  LESSONS,
  LIB,
  listLessons,
  openLessonCount,
  pendingLessons,
  saveSignature,
} from './library'

const OLD = '20250301-090000-빵.md'
const NEW = '20260102-090000-b.md'

test('lessons are listed, counted and dropped through the engine', async () => {
  const { call, events } = await checksEngine(june(2, 0, 30))
  const dir = realpathSync(tempFolder())
  await call('harness.setEnabled', { enabled: false }) // no graph is built, which would emit too
  const projectId = (await call('project.add', { dir })).project.id
  // Two open lessons and three files that must not be listed: one is a single byte above the limit
  // of 64,000, one already has a status line, and one has a name that is not a lesson's.
  writeFiles(dir, {
    [LESSONS + OLD]: '# 제목\n- 날짜: 2025-3-1\n\n\n\n',
    [LESSONS + NEW]: '# 제목\r\n- cue: 상황\r\n- lesson: 할 일\r\n- 날짜: 2026-01-03\r\n',
    [`${LESSONS}20260103-090000-big.md`]: 'a'.repeat(64_001),
    [`${LESSONS}20260104-090000-settled.md`]: '# a\n- 상태: 거절됨\n',
    [`${LESSONS}notes.md`]: 'a',
    [`${LIB}/INDEX.md`]: `# 교훈\n- [a](lessons/${OLD})\n- [b](lessons/${NEW})\n`,
  })
  // Newest first. The old lesson has no cue, so its title is used, and "2025-3-1" is not a full
  // date, so the date comes from the file name. The new one also shows that Windows line ends are
  // trimmed.
  expect((await call('harness.lessons', { projectId })).lessons).toEqual([
    { name: NEW, cue: '상황', lesson: '할 일', date: '2026-01-03' },
    { name: OLD, cue: '제목', lesson: '', date: '2025-03-01' },
  ])
  // Pending lessons may have odd names and sizes, so only the settled one is missing from the
  // five.
  expect(await pendingLessons(dir)).toHaveLength(4)

  events.length = 0
  const dropped = []
  for (const name of [OLD, OLD, '../INDEX.md'])
    dropped.push((await call('harness.dropLesson', { projectId, name })).ok)
  // The second attempt finds the lesson closed already, and the last name does not have the form
  // of a lesson name.
  expect(dropped).toEqual([true, false, false])
  // Only the attempt that closed something may emit an event.
  expect(events.filter(({ type }) => type === 'harness.changed')).toHaveLength(1)
  // The empty lines at the end are gone before the status is added, and the index has lost only
  // the line of the dropped lesson.
  expect(
    [LESSONS + OLD, `${LIB}/INDEX.md`].map((file) => readFileSync(path.join(dir, file), 'utf8')),
  ).toEqual([
    '# 제목\n- 날짜: 2025-3-1\n- 상태: 지움 (사용자, 2026-06-02)\n',
    `# 교훈\n- [b](lessons/${NEW})\n`,
  ])
  expect(await openLessonCount(dir)).toBe(1)
  await expect(call('harness.lessons', { projectId: 'none' })).rejects.toThrow('프로젝트를 찾을 수 없어요')
})

const SCRIPT = path.resolve(import.meta.dirname, '../../../../plugins/pelmoria/scripts/experience.py')
/**
 * The variable is cleared so that a setting on the developer's own machine cannot switch the
 * script off.
 */
const script = (cwd: string, args: string[], env = {}) =>
  runProcess('python3', [SCRIPT, ...args], { cwd, env: { ...process.env, PELMORIA_EXPERIENCE: '', ...env } })
const withPython = testWith('python3', 'git')
const SLOW = { timeout: 90_000 }

withPython('a library behind a link is neither read nor written', SLOW, async () => {
  const [dir, outside] = [tempFolder(), tempFolder()]
  writeFiles(outside, { [LESSONS + OLD]: '- lesson: 남의 것' })
  symlinkSync(path.join(outside, '.pelmoria'), path.join(dir, '.pelmoria'))
  saveSignature(dir, 'a')
  expect([await pendingLessons(dir), await listLessons(dir), dropLesson(dir, OLD, 'a')]).toEqual([
    [],
    [],
    false,
  ])
  expect((await script(dir, ['record', 'a', 'b'])).code).toBe(1)
  expect((await script(dir, ['context'])).stdout).not.toContain('남의 것')
  // The `lessons` folder and the one lesson in it: nothing was added behind the link, neither by
  // the engine nor by the script.
  expect(readdirSync(path.join(outside, LIB), { recursive: true })).toHaveLength(2)
})

withPython(
  "the plug-in's script writes lessons that the engine reads, into the main checkout",
  SLOW,
  async () => {
    const main = path.join(realpathSync(tempFolder()), '본 폴더')
    const tree = idleRepository(main, { 'a.md': '' }).addWorktree('tree')
    // The cue mixes accents, a path, brackets and more characters than a lesson name can hold. The
    // script has to make a valid file name of it, or the engine would not list the lesson.
    const cue = `Ünï ../[빌드] ${'가'.repeat(50)}`
    await script(tree, ['record', 'off', 'b'], { PELMORIA_EXPERIENCE: 'off' })
    // Both record the same cue at the same moment, one from a worktree and one with `--root`.
    // Neither may overwrite the other's file.
    await Promise.all([
      script(tree, ['record', cue, '첫 줄\n- 상태: 반영됨', '--evidence', 'a log', '--confidence', 'high']),
      script(tempFolder(), ['record', '--root', main, cue, '둘째', '--suggest', 'a test']),
    ])
    const lessons = await listLessons(main)
    // The line break in the first lesson has become a space. Otherwise its second line would count
    // as a status and the lesson as closed. The one recorded with "off" is missing.
    expect(lessons.map((one) => [one.cue, one.lesson]).sort()).toEqual([
      [cue, '둘째'],
      [cue, '첫 줄 - 상태: 반영됨'],
    ])

    const second = lessons.find(({ lesson }) => lesson === '둘째')?.name
    dropLesson(main, second, '지움')
    // Both lessons were in the index, so one link is left after the drop.
    expect(readFileSync(path.join(main, LIB, 'INDEX.md'), 'utf8').match(/\]\(lessons\//g)).toHaveLength(1)
    const { stdout } = await script(tree, ['context'])
    expect([stdout.includes('첫 줄'), stdout.includes('둘째')]).toEqual([true, false])
  },
)
