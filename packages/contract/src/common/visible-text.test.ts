/*
 * Checks which texts count as fully visible, and how names from outside are reduced to one visible
 * line.
 */
import { expect, test } from 'vitest'
import { isVisibleText, plainFileName, plainName } from './visible-text'

test.each(['abc 한글', 'e\u0301 क्षि', '\u1112\u1161\u11ab', '🇰🇷 ❤️ 1️⃣', '👩‍👩‍👧 👍🏽'])(
  '%j is seen whole',
  (text) => {
    expect(isVisibleText(text)).toBe(true)
  },
)

// One bad cluster fails the whole text; a trailing joiner belongs to the cluster of the letter
// before it.
test.each([
  ['nothing', ''],
  ['an empty Braille pattern', '\u2800'],
  ['a space of no width', '\u200b'],
  ['an empty Korean letter', 'a\u3164'],
  ['a joiner with nothing to join', 'a\u200d'],
  ['a turned reading direction', 'exe\u202egpj'],
  ['a second selector', '❤\ufe0f\ufe0f'],
  ['a skin without a person', 'a🏽'],
  ['letters that only computers read', '🏴\u{e0067}\u{e007f}'],
])('%s makes a text unseen', (_, text) => {
  expect(isVisibleText(text)).toBe(false)
})

test('line breaks are seen only where they are expected', () => {
  expect([isVisibleText('a\n\tb'), isVisibleText('a\n\tb', true), isVisibleText('a\rb', true)]).toEqual([
    false,
    true,
    false,
  ])
})

test('a name stands on one line, and a long file name keeps its end', () => {
  expect(plainName(' 민지\n승인:\u2028\u202e예\u200b ')).toBe('민지 승인: 예')
  // No-break spaces are visible but collapse to one space, so this name is short enough to stay
  // uncut.
  expect(plainFileName(`보고서.pdf${'\u00a0'.repeat(60)}.exe`)).toBe('보고서.pdf .exe')
  // Half of 20 is 10, so ten characters remain on each side of the "…".
  expect(plainFileName(`보고서.pdf${'_'.repeat(60)}.exe`, 20)).toBe('보고서.pdf___…______.exe')
})
