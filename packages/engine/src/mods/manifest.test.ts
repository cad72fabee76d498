/*
 * Feeds manifests as JSON text to `readManifest` and checks either the normalised result or the
 * message of the refusal. A last test checks how `withModTokens` puts a stylesheet into HTML. Many
 * refusal cases spread a valid base object and break one thing in it, so that the earlier rules
 * pass and the one under test is reached.
 */
import { expect, test } from 'vitest'
import { readManifest } from './manifest'
import { withModTokens } from './mod-tokens'

const TAB = { name: ' 시계 ', description: '시각', place: 'tab', data: ['clock'] }
const COMMAND = { ...TAB, place: 'command', data: [], command: '정리-2', text: ' a\r\n\tb ' }
/**
 * Not valid as it stands: 'project-file' also needs a `file`, which the cases leave out or get
 * wrong.
 */
const READER = { ...TAB, data: ['project-file'] }
/**
 * A string goes through as it is, so a case can hold text that is not JSON. `JSON.stringify` drops
 * undefined values, so `text: undefined` tests a missing key.
 */
const read = (json: unknown) => readManifest(typeof json === 'string' ? json : JSON.stringify(json))

test('texts are trimmed, and the icon has a default', () => {
  expect(read(TAB)).toEqual({ ...TAB, name: '시계', icon: 'layers' })
  expect(read(COMMAND).command).toEqual({ name: '정리-2', text: 'a\n\tb' })
})

test.for<[unknown, string]>([
  [' '.repeat(8193), 'mod.json이(가) 너무 커요.'],
  ['{', 'JSON으로 읽을 수 없어요'],
  [null, '객체여야'],
  [{ ...TAB, version: 1 }, '쓸 수 없는 항목이 있어요: version (쓸 수 있는 것: name, description, place,'],
  [{ name: 'a', data: [] }, 'description이(가) 없어요'],
  [{ ...TAB, name: 'a\u200bb' }, 'name은(는) 한 줄 글자(1~40자)'],
  [{ ...TAB, description: 'a'.repeat(201) }, 'description은(는) 한 줄 글자(1~200자)'],
  [{ ...TAB, place: 'side' }, 'tab·band·chip·toast·command 가운데'],
  [{ ...TAB, data: 'clock' }, '목록이어야'],
  [{ ...TAB, data: [{ toString: 1 }] }, '받을 수 없는 데이터예요'],
  [{ ...TAB, data: ['git', 'git'] }, 'git가 두 번'],
  [{ ...TAB, icon: 'constructor' }, '쓸 수 없는 아이콘이에요: constructor'],
  [{ ...TAB, text: 'a' }, 'command일 때만'],
  [{ ...COMMAND, text: undefined }, 'text이(가) 없어요'],
  [{ ...COMMAND, command: '/go' }, '명령 이름(command)은'],
  [{ ...COMMAND, text: 'a\u202eb' }, 'text는 입력창에 넣을 글(1~2000자)'],
  [{ ...COMMAND, data: ['clock'] }, '명령 모드는 데이터를 받지 않아요'],
  [READER, 'file(프로젝트 안 파일의 상대 경로)이 있어야'],
  [{ ...READER, file: '../a' }, '프로젝트 안의 상대 경로여야'],
  [{ ...TAB, file: 'a.md' }, 'project-file이 있을 때만'],
])('refuses %j', ([json, message]) => {
  expect(() => read(json)).toThrow(message)
})

test('the design tokens take the place of each link to them', () => {
  const other = '<link href="other/tokens.css">'
  const html = `<link rel=stylesheet href="tokens.css">${other}<LINK href='../../design-system/tokens.css' />`
  // `$&` would expand in a plain replacement string, and an unescaped `</STYLE>` would end the
  // element early.
  const style = '<style data-pelmoria-tokens>/* $& <\\/STYLE> */</style>'
  expect(withModTokens(html, '/* $& </STYLE> */')).toBe(style + other + style)
  expect(withModTokens(html, undefined)).toBe(html)
})
