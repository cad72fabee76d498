import { expect, test } from 'vitest'
import { failureText } from './file-trouble'

test.each([
  [{ code: 'EPERM', syscall: 'open', path: '/a.md' }, /^파일이나 폴더를 쓸 수 없어요/],
  [{ code: 'ENOSPC', syscall: 'write' }, /^디스크가 가득/],
  [{ code: 'EACCES', syscall: 'spawn uv', path: 'uv' }, /^EACCES/],
  [{ code: 'EACCES', syscall: 'listen' }, /^EACCES/],
])('the failure %j is told as %s', (fields, text) => {
  expect(failureText(Object.assign(new Error(fields.code), fields))).toMatch(text)
})
