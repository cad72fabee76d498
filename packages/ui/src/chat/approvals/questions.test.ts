import { expect, test } from 'vitest'
import { answersOf, pick, type Question, questionsOf } from './questions'

const question = (more: Partial<Question> = {}): Question => ({
  question: '어디로?',
  multiSelect: false,
  options: [{ label: '산' }, { label: '바다' }],
  ...more,
})
const press = (asked: Question, ...labels: string[]) =>
  labels.reduce((answer, label) => pick(asked, answer, label), { picked: [] as string[], typed: '' })

test('one choice replaces another, and a second press takes it away', () => {
  expect(press(question(), '산', '바다').picked).toEqual(['바다'])
  expect(press(question(), '산', '산').picked).toEqual([])
})

test('several choices are answered in the order of the options, words of one’s own last', () => {
  const many = question({ multiSelect: true })
  const answer = { ...press(many, '바다', '산'), typed: '  섬 ' }
  expect(answersOf([many], [answer])).toEqual({ '어디로?': '산, 바다, 섬' })
})

test('there is no answer until every question has one', () => {
  const both = [question(), question({ question: '언제?' })]
  const picked = press(question(), '산')
  expect(answersOf(both, [picked, { picked: [], typed: '  ' }])).toBeNull()
  expect(answersOf(both, [picked, { picked: [], typed: '내일' }])).toEqual({
    '어디로?': '산',
    '언제?': '내일',
  })
  expect(answersOf([], [])).toBeNull()
})

test('what does not read as a question is left out', () => {
  const input = {
    questions: [{ question: '어디로?', options: [{ label: '산' }, 3] }, { question: '언제?' }, 'x'],
  }
  expect(questionsOf(input)).toEqual([question({ options: [{ label: '산' }] })])
  for (const nothing of [null, undefined, 'x', {}, { questions: 'x' }])
    expect(questionsOf(nothing)).toEqual([])
})
