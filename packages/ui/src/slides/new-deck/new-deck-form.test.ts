import { expect, test } from 'vitest'
import { deckFormError, type NewDeckForm, newDeckPrompt, slugOf } from './new-deck-form'
import { NEW_DECK_COPY } from './texts'

const FORM: NewDeckForm = { topic: '회고', count: 8, audience: '', tone: '', theme: null, slug: 'review' }
const a = (count: number) => 'a'.repeat(count)

test.each([
  ['운영 회고', [], 'deck'],
  ['운영 회고', ['Deck', 'deck-2'], 'deck-3'],
  ['3분기 운영 회고', [], '3'],
  ['Crème Plan', [], 'creme-plan'],
  ['-- Hello World! --', [], 'hello-world'],
  [a(45), [], a(40)],
  [a(45), [a(40)], `${a(38)}-2`],
  [`${a(37)} bc`, [`${a(37)}-bc`], `${a(37)}-2`],
])('the topic %s with %j taken proposes %s', (topic, taken, slug) => {
  expect(slugOf(topic, taken)).toBe(slug)
})

const BAD_COUNT = '장 수는 3–200장이에요'

test.each<[Partial<NewDeckForm>, string | undefined]>([
  [{ topic: ' ', count: 0 }, NEW_DECK_COPY.needTopic],
  [{ count: 2, slug: '' }, BAD_COUNT],
  [{ count: 201 }, BAD_COUNT],
  [{ count: 8.5 }, BAD_COUNT],
  [{ slug: '-a' }, NEW_DECK_COPY.badSlug],
  [{ slug: 'Plan' }, NEW_DECK_COPY.badSlug],
  [{ slug: 'old' }, NEW_DECK_COPY.taken],
  [{ count: 3, slug: 'a' }, undefined],
  [{ count: 200, slug: a(40) }, undefined],
])('the first problem of %j', (change, error) => {
  expect(deckFormError({ ...FORM, ...change }, [{ name: 'Old' }])).toBe(error)
})

test('the request names the files, and only the choices that were made', () => {
  const plain = newDeckPrompt(FORM)
  expect(plain).toContain('`.pelmoria/slides/review/01.html` … `.pelmoria/slides/review/08.html`')
  expect(plain).toContain('레이아웃 3–5개')
  expect(plain).not.toMatch(/청중|분위기|\n\n/)

  const full = newDeckPrompt({ ...FORM, count: 120, audience: '경영진', tone: '차분하게', theme: 'old' })
  expect(full).toContain('/001.html` … `.pelmoria/slides/review/120.html`')
  expect(full).toContain('- 청중: 경영진\n- 분위기: 차분하게\n- 테마: `.pelmoria/slides/old/theme.css`')
})
