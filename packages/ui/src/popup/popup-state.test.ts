import { expect, test } from 'vitest'
import { NO_CARDS, type PopupAction, reducePopup } from './popup-state'
import { readCards } from './read-cards'

const card = (id: unknown, where: object = { title: '메뉴' }) => ({
  approval: { id, tool: 'Bash', summary: '', sessionKey: 'project:1' },
  where,
})
const cards = (ids: string, now: number): PopupAction => ({
  type: 'cards',
  cards: readCards([...ids].map((id) => card(id))),
  now,
})
const NEXT: PopupAction = { type: 'step', by: 1 }
const PREVIOUS: PopupAction = { type: 'step', by: -1 }
const FAILED: PopupAction = { type: 'failed', id: 'a', message: '안 돼요' }

test.for<[string, PopupAction[], string, number, string?]>([
  ['steps wrap around and do not arm', [PREVIOUS, NEXT, PREVIOUS], 'c', 1],
  ['the shown card stays when another goes', [NEXT, cards('bc', 2)], 'b', 1],
  ['the next card moves into place, armed', [NEXT, cards('ac', 2)], 'c', 2],
  ['the new last card follows the last', [PREVIOUS, cards('ab', 2)], 'b', 2],
  ['a failure lasts with its card', [FAILED, cards('abcd', 2)], 'a', 1, '안 돼요'],
  ['a step clears it', [FAILED, NEXT], 'b', 1],
  ['a late failure is not shown on another card', [cards('bc', 2), FAILED], 'b', 2],
])('%s', ([, actions, id, arrivedAt, failure = null]) => {
  const state = [cards('abc', 1), ...actions].reduce(reducePopup, NO_CARDS)
  expect({ ...state, id: state.cards[state.index]?.approval.id }).toMatchObject({ id, arrivedAt, failure })
})

test('malformed cards are dropped', () => {
  expect(readCards({})).toEqual([])
  expect(readCards([null, card(1), card('a', {}), card('b', { title: '', project: 7 })])).toEqual([
    card('b', { title: '', project: null }),
  ])
})
