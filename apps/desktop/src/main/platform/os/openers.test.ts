import { expect, test } from 'vitest'
import { selectCommand } from './openers'

test('Explorer gets the path alone in quotation marks, and no path can add an argument', () => {
  expect(selectCommand('win32', 'C:\\내 문서\\a,b.txt')).toEqual([
    'explorer.exe',
    '/select,"C:\\내 문서\\a,b.txt"',
  ])
  expect(selectCommand('win32', 'C:\\a",/root,"C:\\evil.exe')).toBeUndefined()
})
