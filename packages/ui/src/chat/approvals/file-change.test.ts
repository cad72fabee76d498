import { expect, test } from 'vitest'
import { fileChange } from './file-change'

const edit = { old_string: 'a', new_string: '' }

test.each([
  ['Write', { content: 'a\nb' }, ['새 내용: a\nb']],
  ['NotebookEdit', { new_source: 'a' }, ['새 내용: a']],
  ['Edit', { ...edit, replace_all: true }, ['바꾸기 전 · 나오는 곳마다: a', '바꾼 뒤: ']],
  ['MultiEdit', { edits: [edit, edit] }, ['바꾸기 전: a', '바꾼 뒤: ', '바꾸기 전: a', '바꾼 뒤: ']],
  ['Edit', { content: 'a' }, ['새 내용: a']],
  ['Edit', { diff: '-a\n+b' }, ['바뀌는 줄: -a\n+b']],
  ['Edit', { file_path: 'a.md' }, []],
  ['Read', { content: 'a' }, []],
])('%s with %j shows %j', (tool, input, shown) => {
  expect(fileChange(tool, input).map(({ caption, text }) => `${caption}: ${text}`)).toEqual(shown)
})
