import { expect, test } from 'vitest'
import { safeFileName } from './safe-file-name'

test.each([
  ['../../etc/passwd', 'passwd'],
  ['C:\\Users\\me\\보고서.hwp', '보고서.hwp'],
  // A Mac takes Korean letters apart, and an agent writes them whole.
  ['보고서.hwp'.normalize('NFD'), '보고서.hwp'],
  [' ..hidden. ', 'hidden'],
  ['a<b>:"c"|?*\n.txt', 'a_b___c_____.txt'],
  ['nul', '_nul'],
  ['Com1.txt', '_Com1.txt'],
  ['communist.txt', 'communist.txt'],
  ['a/..', 'file'],
  ['', 'file'],
  [`${'a'.repeat(130)}.txt`, `${'a'.repeat(116)}.txt`],
  // Fewer letters than that would still be too many bytes.
  [`${'가'.repeat(119)}.txt`, `${'가'.repeat(81)}.txt`],
])('%j is stored as %j', (name, safe) => {
  expect(safeFileName(name)).toBe(safe)
})
