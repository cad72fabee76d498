/*
 * Checks which proposed changes are refused and why, against real files in temporary folders, and
 * tests path matching, text edits and diffs on their own. Small builders make the changes, and
 * `whyNot` reduces the outcome of `resolve` to the refusal text, or null if the change is
 * accepted. Expected texts come from `COPY`, so rewording a message breaks no test here. `resolve`
 * only reads, so no AI answer or card is needed.
 */
import { symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { writeFiles } from '@pelmoria/stand-ins/idle-repository'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { isCode } from './file-classes'
import { lineDiff } from './line-diff'
import { edited, resolve, type UncheckedChange } from './resolve'
import { EVOLVE_COPY as COPY } from './texts'

const SETTINGS = '.claude/settings.json'
/**
 * An empty `find` appends, or creates the file if there is none.
 */
const append = (replace: string, file = 'AGENTS.md') => ({ file, find: '', replace })
const skill = (content: string) => ({ file: '.claude/skills/a/SKILL.md', content })
const settings = (value: object) => ({ file: SETTINGS, content: JSON.stringify(value) })
/**
 * The hook's fields are spread beside `type`, so a row can add one such as `timeout`, and `event`
 * lets a row use an unknown event name.
 */
const hooks = (hook: object, event = 'Stop') => ({
  hooks: { [event]: [{ hooks: [{ type: 'command', ...hook }] }] },
})

/**
 * `code` is true by default, since otherwise files that run would be refused before their content
 * is looked at.
 */
const whyNot = (dir: string, change: UncheckedChange, code = true) => {
  // Without `mustBeUnchanged` no hash is compared, so the `COPY.changed` row below comes from
  // `edited`: "a" occurs twice in "a a".
  const result = resolve(dir, change, { mustBeUnchanged: false, code })
  return result.ok ? null : result.why
}

// Each row has the change, the files that exist, and the refusal. For the length limit, 5990
// characters plus a line end, 19 more and another line end make 6011, over 6000. A file that
// already has 7001 passes if the edit does not make it longer. In the settings, a different key
// order in `env` is no change, but dropping `permissions` is one, even though the new text does
// not mention it.
test.each<[UncheckedChange, Record<string, string>, string | null]>([
  [{ file: 'README.md', content: 'a' }, {}, COPY.badTarget],
  [{ file: 'AGENTS.md', content: 'a' }, {}, COPY.empty],
  [{ file: 'AGENTS.md', find: 'a', replace: 'b' }, { 'AGENTS.md': 'a a' }, COPY.changed],
  [append('a'.repeat(1501)), {}, COPY.ruleBig],
  [append('a'.repeat(19)), { 'AGENTS.md': 'b'.repeat(5990) }, COPY.rulesLong(6000)],
  [{ file: 'AGENTS.md', find: 'a', replace: 'c' }, { 'AGENTS.md': `a${'b'.repeat(7000)}` }, null],
  [append('a'), { 'CLAUDE.md': 'own' }, COPY.claudeMd],
  [append('a', 'CLAUDE.md'), { 'CLAUDE.md': 'own' }, null],
  [append('a', 'CLAUDE.md'), { 'AGENTS.md': 'own' }, COPY.claudeMd],
  [skill('---\r\ndescription: a\r\n--- \r\nb'), {}, null],
  [skill('---\nname: a\n---\n'), {}, COPY.skillHead],
  [skill('---\ndescription: a\nallowed-tools: Bash\n---\n'), {}, COPY.skillHead],
  [skill('---\ndescription: a\rhooks: b\n---\n'), {}, COPY.skillHead],
  [skill('---\ndescription: a\n---\n!`ls`'), {}, COPY.skillHead],
  [
    settings({ env: { b: 1, a: 2 }, ...hooks({ command: 'a' }) }),
    { [SETTINGS]: '{"env":{"a":2,"b":1}}' },
    null,
  ],
  [settings({ permissions: {} }), {}, COPY.jsonKeys('hooks')],
  [settings({}), { [SETTINGS]: '{"permissions":{}}' }, COPY.jsonKeys('hooks')],
  [settings({}), { [SETTINGS]: '{' }, COPY.json],
  [settings(hooks({ command: 'a' }, 'Never')), {}, COPY.jsonShape('hooks')],
  [settings(hooks({ command: 'a', timeout: 0 })), {}, COPY.jsonShape('hooks')],
  [{ file: 'package.json', content: '{}' }, {}, COPY.jsonKeys('scripts')],
  [
    { file: 'package.json', content: '{"scripts":{"a":1}}' },
    { 'package.json': '{}' },
    COPY.jsonShape('scripts'),
  ],
  [{ file: 'scripts/a.sh', content: 'a'.repeat(6001) }, {}, COPY.codeLong],
])('change %#', (change, files, why) => {
  const dir = tempFolder()
  writeFiles(dir, files)
  expect(whyNot(dir, change)).toBe(why)
})

// The order of the steps matters: the card check comes before the disk is looked at, and the link
// is made only afterwards. The link is the folder, not the file, and is still refused. The bytes
// are not valid UTF-8; decoding them would put replacement characters in their place, and writing
// that back would destroy the file.
test('nothing is written through a link, over a file in another encoding, or without a card if it runs', () => {
  const dir = tempFolder()
  expect(whyNot(dir, { file: 'scripts/a.sh', content: 'a' }, false)).toBe(COPY.needsCard)
  symlinkSync(tempFolder(), path.join(dir, 'scripts'))
  expect(whyNot(dir, { file: 'scripts/a.sh', content: 'a' })).toBe(COPY.link)
  writeFileSync(path.join(dir, 'AGENTS.md'), Buffer.from([0xb1, 0xd4, 0xc4, 0xa2]))
  expect(whyNot(dir, append('a'))).toBe(COPY.unreadable)
})

test('the paths of files that run', () => {
  const accepted = ['lint/a/b.js', '.claude/commands/a.md', 'eslint.config.cjs', 'a/b.test.tsx']
  // Paths that climb out, are absolute, lie in `node_modules` or `.git`, or are nested too deep,
  // although their start or ending would otherwise match.
  const refused = [
    'scripts/../a',
    '/scripts/a',
    'a/node_modules/b.test.js',
    '.git/a.test.js',
    'scripts/a/b/c/d/e',
  ]
  // `filter` keeps the order, so one comparison shows that all of the first list and none of the
  // second pass.
  expect([...accepted, ...refused].filter(isCode)).toEqual(accepted)
})

// A null result is a refusal. In "a\nb\r\n" the line ends are mixed: `find` is first tried with
// CRLF, is not found, and then matches as given. "aa" occurs in "aaa" at 0 and at 1, so
// overlapping matches count as two. The last row would fail with `String.replace`, which gives
// "$&" a special meaning.
test.each([
  ['a', '', 'b', 'a\nb\n'],
  [null, '', 'b', 'b\n'],
  ['a\n', '', ' ', null],
  ['a\r\nb\r\n', 'a\nb', 'a\nc', 'a\r\nc\r\n'],
  ['a\nb\r\n', 'a\nb', 'c', 'c\r\n'],
  ['aaa', 'aa', 'b', null],
  ['a b', 'a', "$& $' $1", "$& $' $1 b"],
])('in %j, replacing %j by %j gives %j', (current, find, replace, after) => {
  expect(edited(current, find, replace)).toBe(after)
})

test('a diff shows the changes with their neighbours, or a huge file whole', () => {
  expect(lineDiff('1\n2\n3\n4\n5\n6\n7', '1\n2\n3\nx\n5\n6\n7')).toBe('  …\n  3\n- 4\n+ x\n  5\n  …')
  expect(lineDiff('a\n'.repeat(3000), 'b\n'.repeat(3000))).toBe('b\n'.repeat(3000))
})
