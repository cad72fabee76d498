/*
 * Checks `toUiCard` at its borders: what it tidies, what it leaves out, and the exact text it
 * returns in place of a card.
 */
import { expect, test } from 'vitest'
import { toUiCard, UI_CARD_MAX_CHARS } from './ui-card'

const html = '<p>안녕</p> '

test('a card keeps what was asked for, and nothing that is blank', () => {
  // Only the title is tidied; `html` and `js` keep their outer white space. The height 9.5 rises
  // to the minimum of 80.
  expect(toUiCard({ title: ' 견 \n\t적 ', html, css: ' ', js: 'go()\n', height: 9.5 })).toEqual({
    title: '견 적',
    html,
    js: 'go()\n',
    height: 80,
  })
  expect(toUiCard({ title: 'a', html, height: 1600.4 })).toMatchObject({ height: 1600 })
  expect(toUiCard({ title: 'a', html, height: Number.NaN })).not.toHaveProperty('height')
})

test('a long title ends before a picture that would be cut in two', () => {
  // The picture takes two UTF-16 units, 81 in all, so a plain cut at 80 would leave half of it.
  expect(toUiCard({ title: `${'a'.repeat(79)}🎨`, html })).toMatchObject({ title: 'a'.repeat(79) })
})

test.each([
  ['title is empty', { title: ' \n', html }],
  ['html is empty', { title: 'a', html: ' ' }],
  [
    'the card is 200001 characters; the limit is 200000. Make it smaller.',
    { title: 'a', html: 'a', css: 'b'.repeat(100_000), js: 'c'.repeat(100_000) },
  ],
])('says why a card cannot be shown: %s', (why, input) => {
  expect(toUiCard(input)).toBe(why)
})

// The title does not count towards the limit.
test('a card may be as long as the limit', () => {
  expect(toUiCard({ title: 'a', html: 'a'.repeat(UI_CARD_MAX_CHARS) })).toMatchObject({ title: 'a' })
})
