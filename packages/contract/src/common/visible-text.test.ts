import { expect, test } from 'vitest'
import { isVisibleText } from './visible-text'

test.each(['abc 한글', 'e\u0301 क्षि', '\u1112\u1161\u11ab', '🇰🇷 ❤️ 1️⃣', '👩‍👩‍👧 👍🏽'])(
  '%j is seen whole',
  (text) => {
    expect(isVisibleText(text)).toBe(true)
  },
)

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
