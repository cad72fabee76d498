/*
 * Checks how a card is read from an answer: the memo is dropped, a number becomes an empty field
 * and the language code is lowercased. `toMatchObject` compares only the keys that a row names.
 */
import { expect, test } from 'vitest'
import { parseCardAnswer } from './read-card'

test.for<[string, object]>([
  [
    'Here: {x} {"name": "a}b", "memo": "m", "language": " KO "} ok',
    { fields: { name: 'a}b', memo: '' }, language: 'ko' },
  ],
  ['{"fax": "1", "tel": 2, "language": "pt-BR"}', { fields: { fax: '1', tel: '' }, language: 'pt-br' }],
  ['{"name": "a", "language": "korean"}', { ok: true, language: null }],
  ['{"memo": "m", "language": "ko"}', { ok: false, error: 'empty' }],
  ['It is no business card.', { ok: false, error: 'no json' }],
])('the answer %s', ([answer, read]) => {
  expect(parseCardAnswer(answer)).toMatchObject(read)
})
