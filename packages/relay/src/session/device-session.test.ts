import { type Fields, PartCollector } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { scriptedEngine } from '../../testing/scripted-engine'
import { gate, until } from '../../testing/test-pc'
import { createDeviceSession, type DeviceSessionOptions, KeptAnswers } from '.'

const open = (answers?: Parameters<typeof scriptedEngine>[0], options?: Partial<DeviceSessionOptions>) => {
  const engine = scriptedEngine(answers)
  const collector = new PartCollector()
  const texts: string[] = []
  const records: Fields[] = []
  const send = (text: string) => {
    texts.push(text)
    const whole = collector.add(JSON.parse(text))
    if (whole) records.push(whole)
  }
  const session = createDeviceSession({ engine, send, ...options })
  const call = async (method: unknown, params?: unknown) => {
    await session.receive(JSON.stringify({ id: 'x', method, params }))
    return records.at(-1)
  }
  return { engine, session, texts, records, call }
}

test.each([
  ['vault.put', {}],
  ['vault.copy', {}],
  ['terminal.write', {}],
  ['remote.answerPairing', {}],
  ['constructor', {}],
  [['project.list'], {}],
  ['slides.edit', { edit: { html: '' } }],
  ['slides.edit', { edit: { text: '', notes: '' } }],
  ['slides.batch', {}],
  ['slides.batch', { edits: [{ at: 1, edit: { text: '' } }] }],
  ['slides.batch', { edits: [{ at: 1, edit: { move: 1 }, extra: 1 }] }],
])('%j with %j is only for the PC', async (method, params) => {
  const { call, engine } = open()
  expect(await call(method, params)).toEqual({
    id: 'x',
    error: '이 작업은 PC 앞에서 해 주세요',
    code: 'pc_only',
  })
  expect(engine.calls).toEqual([])
})

test.each([
  ['project.list', [1], {}],
  ['meeting.start', { device: false }, { device: true }],
  ['approval.decide', { id: 'a', fromDevice: false }, { id: 'a', fromDevice: true }],
  ['slides.decks', { previews: true }, { previews: false }],
  ['slides.edit', { edit: { comment: '' } }, { edit: { comment: '' } }],
  ['slides.batch', { edits: [{ at: 1, edit: { move: 1 } }] }, { edits: [{ at: 1, edit: { move: 1 } }] }],
  ['session.history', { limit: '50' }, { limit: 200 }],
  ['session.history', { limit: 0.5 }, { limit: 200 }],
  ['session.history', { limit: 2.9 }, { limit: 2 }],
  ['zun.history', { limit: 1000 }, { limit: 500 }],
])('%s with %j reaches the engine with %j', async (method, params, result) => {
  expect(await open().call(method, params)).toEqual({ id: 'x', result })
})

const previews = (...list: (string | null)[]) => ({ assets: list.map((preview) => ({ preview })) })
const FIVE = { messages: [1, 2, 3, 4, 5] } // 24 bytes

test.each([
  ['session.history', 24, FIVE, FIVE],
  ['session.history', 23, FIVE, { messages: [4, 5] }],
  ['zun.history', 17, FIVE, { messages: [5] }],
  ['zun.history', 1, FIVE, { messages: [5] }],
  ['slides.assets', 4, previews('aaa', 'bb', 'c'), previews('aaa', null, 'c')],
  ['slides.undo', 99, { frame: { id: 1, html: 'x' } }, { frame: { id: 1, html: '' } }],
  ['slides.copy', 99, { deck: { id: 1, first: 'x' } }, { deck: { id: 1, first: null } }],
])('%s is kept small with a budget of %i', async (method, historyMaxBytes, whole, result) => {
  expect(await open({ [method]: () => whole }, { historyMaxBytes }).call(method)).toEqual({ id: 'x', result })
})

test('a failed call gives its message, and what has no proper id gets no answer', async () => {
  const { call, session, records } = open({ 'doc.list': () => Promise.reject(new Error('없어요')) })
  for (const text of ['{', '[]', '{"id":1}', `{"id":"${'a'.repeat(129)}"}`]) await session.receive(text)
  await call('doc.list')
  expect(records).toEqual([{ id: 'x', error: '없어요' }])
})

test('a request that comes again over another line gets the first answer, and none once the device is done with it', async () => {
  const answers = new KeptAnswers()
  const slow = gate()
  let stars = 0
  const star = () => slow.opened.then(() => ++stars)
  const ask = ({ session }: ReturnType<typeof open>, request: object) =>
    session.receive(JSON.stringify({ id: 'x', method: 'project.star', ...request }))
  const first = open({ 'project.star': star }, { answers })
  const lost = ask(first, { once: 'a' })
  first.session.close()
  const second = open({ 'project.star': star }, { answers })
  const again = ask(second, { once: 'a' })
  slow.open()
  await Promise.all([lost, again])
  await ask(second, { once: 'b', done: ['a'] })
  await ask(second, { once: 'b' })
  await ask(second, { once: 'a' })
  expect([first.records, second.records.map(({ result }) => result)]).toEqual([[], [1, 2, 2, undefined]])
})

test('a device that is no longer paired is told so, and nothing runs', async () => {
  const onRevoked = vi.fn()
  const { call, engine } = open({}, { stillPaired: () => false, onRevoked })
  expect(await call('project.list')).toEqual({ id: 'x', error: 'unauthorized', code: 'unauthorized' })
  expect([engine.calls, onRevoked.mock.calls]).toEqual([[], [[]]])
})

test('only listed events go out, long ones under an id, and none after the close', () => {
  const { engine, session, records } = open({}, { partBytes: 64 })
  const long = { type: 'message', text: '가'.repeat(30) }
  for (const event of [
    { type: 'vault.changed' },
    { type: 'terminal.data' },
    { type: 'slides.changed' },
    long,
    long,
  ])
    engine.emit(event)
  session.close()
  engine.emit({ type: 'message' })
  expect(records).toEqual([
    { event: { type: 'slides.changed' } },
    { id: 'ev-1', event: long },
    { id: 'ev-2', event: long },
  ])
  expect(engine.listeners.size).toBe(0)
})

test('a long answer leaves one part in each turn of the event loop, and no later event overtakes it', async () => {
  const result = 'x'.repeat(2 * 1024 * 1024)
  const { engine, call, texts, records } = open({ 'doc.list': () => result })
  const answered = call('doc.list')
  await until(() => texts.length > 0)
  expect(texts).toHaveLength(1)
  engine.emit({ type: 'doc.changed' })
  await answered
  expect(records).toEqual([{ id: 'x', result }, { event: { type: 'doc.changed' } }])
})

test('a device ends no office watch but its own, and leaves none behind', async () => {
  let watches = 1 // starts with the watch of the PC's own page
  const { engine, call, session } = open({
    'office.watch': () => watches++,
    'office.unwatch': () => watches--,
  })
  expect(await call('office.unwatch')).toEqual({ id: 'x', result: { ok: true } })
  await Promise.all([call('office.watch'), call('office.unwatch'), call('office.unwatch')])
  expect(watches).toBe(1)

  await call('office.watch')
  const slow = gate()
  engine.answers['office.watch'] = () => slow.opened.then(() => watches++)
  const late = call('office.watch')
  session.close()
  slow.open()
  await late
  await until(() => engine.calls.length === 6)
  expect(watches).toBe(1)
})
