import { expect, test } from 'vitest'
import { safeFileName } from './safe-file-name'

test.each([
  ['../../etc/passwd', 'passwd'],
  ['C:\\Users\\me\\보고서.hwp', '보고서.hwp'],
  // macOS decomposes Korean letters, agents write them composed.
  ['보고서.hwp'.normalize('NFD'), '보고서.hwp'],
  [' ..hidden. ', 'hidden'],
  ['a<b>:"c"|?*\n.txt', 'a_b___c_____.txt'],
  ['nul', '_nul'],
  ['Com1.txt', '_Com1.txt'],
  ['communist.txt', 'communist.txt'],
  ['a/..', 'file'],
  ['', 'file'],
  [`${'a'.repeat(130)}.txt`, `${'a'.repeat(116)}.txt`],
  // Within the limit of characters, but not of bytes.
  [`${'가'.repeat(119)}.txt`, `${'가'.repeat(81)}.txt`],
])('%j is stored as %j', (name, safe) => {
  expect(safeFileName(name)).toBe(safe)
})
