/*
 * Checks how a session orders its messages, what it reports to the pages and how its modes begin,
 * and tests the title and stored-mode functions directly. The agent's side is played by hand:
 * takeUp comes before answer, and settle is awaited before the next message is taken up.
 */
import { expect, test } from 'vitest'
import { openSession, takeUp } from '../../testing/session-fixture'
import { codeFromColumns } from './modes/mode-columns'
import { givenTitle, titleFromMessage } from './turns/titles'

test('the newest messages come in time order, those of one moment as they were written', () => {
  const { session } = openSession({ kind: 'zun' })
  const ids = ['1', '2', '3', '4', '5'].map((text) => session.post('system', text).id)
  const texts = (...range: Parameters<typeof session.history>) =>
    session.history(...range).map(({ text }) => text)
  expect(texts(3)).toEqual(['3', '4', '5'])
  // The given message is itself left out: before the fifth come 2 to 4, and before the first there
  // is nothing.
  expect([texts(3, ids[4]), texts(3, ids[1]), texts(3, ids[0])]).toEqual([['2', '3', '4'], ['1'], []])
})

test('after the clock was set back, what is said next still stands at the end', async () => {
  const { session, agent, clock, settle, transcript } = openSession({ kind: 'zun' })
  session.send('하나')
  // Sets the clock one hour back. Ordered by time alone, 둘 would stand before 하나.
  clock.sleep(-3_600_000)
  session.send('둘')
  takeUp(agent())
  agent().answer('1')
  await settle()
  takeUp(agent())
  agent().answer('2')
  await settle()
  expect(transcript()).toEqual(['user: 하나', 'assistant: 1', 'user: 둘', 'assistant: 2'])
})

test('only project conversations tell the pages about their view', () => {
  for (const kind of ['zun', 'room', 'check'] as const) {
    const { session, of } = openSession({ kind })
    session.send('하나')
    session.rename('이름')
    expect(of('session.changed')).toEqual([])
  }
})

test('a new project conversation decides its modes as the work shows', () => {
  expect(openSession().session.view()).toMatchObject({
    title: '새 대화',
    workflowMode: false,
    workflowSetting: 'auto',
    codeMode: { on: false, locked: false },
    codeSetting: 'auto',
    provider: { id: 'claude', locked: false, lacks: [] },
  })
})

const message = (text: string, meta = {}) => ({ id: '', role: 'user', ts: 0, text, meta }) as const
const image = { id: 'i', mediaType: 'image/png' }
const file = { id: 'f', name: '견적.pdf', mediaType: 'application/pdf', size: 1 }

// An emoji takes two UTF-16 units and is kept or dropped whole. 29 letters and one emoji make 31
// units and lose the emoji, while 78 letters and one emoji make 80 and keep it. An image decides
// the title before a file does.
test.each([
  [titleFromMessage(message('  회의록\n\n 정리  ')), '회의록 정리'],
  [titleFromMessage(message(`${'가'.repeat(29)}🙂`)), '가'.repeat(29)],
  [titleFromMessage(message(' ', { files: [file] })), '견적.pdf'],
  [titleFromMessage(message('', { files: [file], images: [image] })), '이미지'],
  [titleFromMessage(message(' ')), null],
  [givenTitle(`${'나'.repeat(78)}🙂🙂`), `${'나'.repeat(78)}🙂`],
  [givenTitle('  '), null],
])('a title is %j', (title, expected) => {
  expect(title).toBe(expected)
})

// With 3 as the second value the setting is auto, and the first value tells the decision: 2 is
// still open, 0 is off. With 0 as the second value, the first one gives the setting itself.
test.each([
  [2, 3, { setting: 'auto', on: null }],
  [0, 3, { setting: 'auto', on: false, why: 'not-person' }],
  [1, 0, { setting: 'on', on: true }],
  [0, 0, { setting: 'off', on: false }],
])('stored code mode %i with %i', (mode, auto, expected) => {
  expect(codeFromColumns(mode, auto)).toEqual(expected)
})
