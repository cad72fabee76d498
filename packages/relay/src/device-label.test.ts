import { expect, test } from 'vitest'
import { sanitizeLabel } from './device-label'

test.each([
  [' 내\u202e 폰\n', '내 폰'],
  ['\u200b\u0007\u009f\ufeff', '기기'],
  ['😀'.repeat(70), '😀'.repeat(64)],
  [`${'a'.repeat(63)} b`, 'a'.repeat(63)],
])('cleans label %#', (raw, clean) => {
  expect(sanitizeLabel(raw)).toBe(clean)
})
