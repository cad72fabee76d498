/*
 * Asks `handoffVerdict` about the tool calls of an agent that writes a handoff note, and checks
 * the figures the log keeps about a note. `setUp` builds a new folder tree on the real disk for
 * each case, because the rules follow links and look for `.git`. Its `verdict` fills in the
 * folder, the script and the secret check, so a test passes just the tool and its input.
 */
import { mkdirSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { PcPaths, SecretPaths } from '../../approvals'
import { noteStats, openMarkerLines } from './note-figures'
import { handoffVerdict } from './tool-limits'

/** A conversation in the folder "work", a linked worktree of "main", beside the script that records lessons. */
const setUp = () => {
  const root = realpathSync(tempFolder())
  const at = (file: string) => path.join(root, file)
  const write = (file: string, text = '') => {
    mkdirSync(path.dirname(at(file)), { recursive: true })
    writeFileSync(at(file), text)
  }
  // These two files point at each other, as git leaves them for a linked worktree. So `work`
  // shares the lessons of `main`, and `--root ../main` is accepted below.
  write('main/.git/worktrees/work/gitdir', `${at('work/.git')}\n`)
  write('work/.git', `gitdir: ${at('main/.git/worktrees/work')}\n`)
  write('work/docs/STATUS.md', '다음: 간판\n끝난 일\n막힘 없음, 대기 없음\n')
  write('tools/experience.py')
  write('tools/other.py')
  symlinkSync(at('work'), at('link'))
  const secrets = new SecretPaths(new PcPaths(at('home')), {})
  const cwd = at('work')
  const verdict = (tool: string, input: object, script: string | null = at('tools/experience.py')) =>
    handoffVerdict(tool, input, cwd, script, secrets)
  return { at, cwd, verdict }
}

// The resolved path decides: `../link` leads back into `work`, while `main` is another checkout. A
// decision document must lie directly in `specs`, and to `path.parse` the name `.md` has no
// extension.
test.each([
  [true, 'docs/STATUS.md'],
  [true, '../link/docs/STATUS.md'],
  [true, 'docs/superpowers/specs/a.md'],
  [false, 'docs/superpowers/specs/sub/b.md'],
  [false, 'docs/superpowers/specs/.md'],
  [false, 'docs/superpowers/specs/a.txt'],
  [false, 'docs/other.md'],
  [false, '../main/docs/STATUS.md'],
  [false, ''],
])('%s: the agent may write %s', (may, file_path) => {
  const { verdict } = setUp()
  const verdicts = ['Write', 'Edit', 'MultiEdit'].map((tool) => verdict(tool, { file_path }).ok)
  expect(verdicts).toEqual([may, may, may])
})

test('what it writes does not bring in a key', () => {
  const { at, verdict } = setUp()
  // Seen from `docs`, `@../.env` is this file. The written path itself is allowed, so the refusal
  // comes from the check for secrets, which runs first.
  writeFileSync(at('work/.env'), '')
  const write = (content: string) => verdict('Write', { file_path: 'docs/STATUS.md', content }).ok
  expect([write('@../.env'), write('@../src')]).toEqual([false, true])
})

test('a link does not lead what is written out of the folder', () => {
  const { at, verdict } = setUp()
  mkdirSync(at('main/specs'))
  mkdirSync(at('work/docs/superpowers'))
  // The real target is now `main/specs/a.md`, which is outside the real `work/docs`.
  symlinkSync(at('main/specs'), at('work/docs/superpowers/specs'))
  expect(verdict('Write', { file_path: 'docs/superpowers/specs/a.md' }).ok).toBe(false)
})

test('it may read anything but keys, and use no further tool', () => {
  const { at, verdict } = setUp()
  expect(verdict('Read', { file_path: 'src/a.ts' })).toEqual({ ok: true })
  expect(verdict('Read', { file_path: at('home/.ssh/id_rsa') }).ok).toBe(false)
  expect(['Agent', 'WebFetch', 'mcp__a__b'].map((tool) => verdict(tool, {}).ok)).toEqual([
    false,
    false,
    false,
  ])
})

const RECORD = "uv run --no-config --quiet --script 'TOOLS/experience.py' record"

// An option takes the word after it, so the second case leaves two texts, `cue` and `lesson`.
// `--root=` fails earlier: an unquoted `=` cannot be part of a word, just as a line break cannot
// separate two.
test.each([
  [true, `${RECORD} "a cue" 'what to do'`],
  [true, `${RECORD} --evidence "a log" cue --root ../main lesson`],
  [false, `${RECORD.replace('--no-config ', '')} cue lesson`],
  [false, `${RECORD} cue`],
  [false, `${RECORD} cue lesson more`],
  [false, `${RECORD} cue lesson --root ../tools`],
  [false, `${RECORD} --root=../main cue lesson`],
  [false, `${RECORD} --force cue lesson`],
  [false, `${RECORD} cue lesson && touch x`],
  [false, `${RECORD} cue\ntouch`],
  [false, `${RECORD} cue "$(touch x)"`],
  [false, `${RECORD.replace('experience', 'other')} cue lesson`],
  // The shell may be in another folder by now, where this path is another file.
  [false, `${RECORD.replace('TOOLS', '../tools')} cue lesson`],
])('%s: it may run %s', (may, written) => {
  const { at, verdict } = setUp()
  const command = written.replace('TOOLS', at('tools'))
  // Without a known script, even a well-formed command is refused.
  expect([verdict('Bash', { command }).ok, verdict('Bash', { command }, null).ok]).toEqual([may, false])
})

test('the log tells what a note is worth: its sections, and which of its files are there', () => {
  const { at, cwd } = setUp()
  // `docs/STATUS.md` stands here twice but must count once, and it is the one listed path that
  // exists.
  const spans = [
    'docs/STATUS.md',
    'docs/STATUS.md',
    'gone.ts',
    'feat/menu',
    'feat/menu.ts',
    'npm test',
    'a/*',
  ]
  const note = `## 목표\n${spans.map((span) => `\`${span}\``).join(' ')}\n## 열린 것`
  expect(noteStats(note, cwd)).toMatchObject({ headings: 2, pathsListed: 3, pathsExist: 1 })
  expect([openMarkerLines(cwd), openMarkerLines(at('tools'))]).toEqual([2, null])
})
