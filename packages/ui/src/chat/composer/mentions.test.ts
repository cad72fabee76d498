import { expect, test } from 'vitest'
import { insertAt } from './insert-at'
import { fenced, mention, mentionOf, relativeIn } from './mentions'

test.each([
  ['/work/site', '/work/site/src/a.ts', 'src/a.ts'],
  ['/work/site/', '/work/site2/a.ts', null],
  ['/work/site', '/work/Site/a.ts', null],
  ['C:\\Work', 'c:\\work\\Src\\a.ts', 'Src/a.ts'],
  ['/work', '/work/../etc/passwd', null],
  ['/work', '/work', null],
  ['', '/a', null],
])('in %j the file %j is %j', (folder, path, inside) => {
  expect(relativeIn(folder, path)).toBe(inside)
})

test('files are named so that the agent finds them', () => {
  expect(mentionOf('/work/내 글.md', '/work')).toBe('@"내 글.md"')
  expect(mentionOf('C:\\other\\a.md', '/work')).toBe('@C:/other/a.md')
  for (const path of ['', 'a"b', 'a#b', 'a\nb']) expect(mention(path)).toBeNull()
})

test('a snippet keeps its own fences', () => {
  expect(fenced('ls\n\n')).toBe('```text\nls\n```')
  expect(fenced('`````\nx', 'md')).toBe('``````md\n`````\nx\n``````')
})

test.each([
  ['', 0, 0, false, 'W ', 2],
  ['봐 줘', 1, 1, false, '봐 W 줘', 3],
  ['이것 저것', 3, 5, false, '이것 W ', 5],
  ['줄', 1, 1, true, '줄\nW\n', 4],
  ['가나', 1, 1, true, '가\nW\n나', 4],
  ['가\n\n나', 2, 2, true, '가\nW\n나', 3],
])('words put into %j', (value, start, end, block, text, caret) => {
  expect(insertAt(value, start, end, 'W', block)).toEqual({ text, caret })
})
