import { EMPTY_CARD_FIELDS } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { cardLines } from './card-lines'
import { searchCards } from './search-cards'

const card = (fields: object) => ({ ...EMPTY_CARD_FIELDS, ...fields })
const CARDS = [
  card({ name: 'Kim', mobile: '010-9834-5678', address: '서울' }),
  card({ name: '이', position: '과장', fax: '1-2-3', memo: '서울' }),
]

test.for<[string, string[]]>([
  [' ', ['Kim', '이']],
  [' KIM ', ['Kim']],
  ['과장'.normalize('NFD'), ['이']],
  ['010 9834', ['Kim']],
  ['123', ['이']],
  ['12', []],
  ['1-2', ['이']],
  ['서울', []],
])('the search for "%s"', ([query, names]) => {
  expect(searchCards(CARDS, query).map(({ name }) => name)).toEqual(names)
})

test.for<[object, string[]]>([
  [{ company: '달빛', position: '대표', tel: '1', email: 'a@b' }, ['달빛', '대표', '1 · a@b']],
  [{ name: '달빛', company: '달빛', department: '영업', position: '과장' }, ['달빛', '영업 · 과장', '']],
  [{ mobile: '1', email: 'a@b' }, ['a@b', '', '1 · a@b']],
])('the lines of %j', ([fields, lines]) => {
  expect(Object.values(cardLines(card(fields)))).toEqual(lines)
})
