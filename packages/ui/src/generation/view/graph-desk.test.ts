/*
 * Tests how GraphDesk saves, runs and shares an unsaved graph while engine calls are still open.
 * Each test starts an action, answers its calls by number in the order they were sent, and then
 * awaits the action. Edits made between these steps stand for typing during a save.
 */
import type { Approval, FlowGraph, FlowRun, GraphEntry } from '@pelmoria/contract'
import { expect, onTestFinished, test } from 'vitest'
import { heldClient } from '../../../testing/held-client'
import { ImageList } from '../list/image-list'
import { IMG } from '../texts'
import { GraphDesk } from './graph-desk'

const graphOf = (text: string): FlowGraph => ({
  nodes: [{ id: 'idea', kind: 'prompt', where: 'local', params: { text } }],
  edges: [],
})
const entry = (updatedAt: number, text: string): GraphEntry => ({
  name: 'ad',
  graph: graphOf(text),
  updatedAt,
})

/** A desk with the graph "ad", whose file has version 1. */
const setUp = async () => {
  const engine = heldClient()
  const sent: object[] = []
  const { call } = engine.client
  // Records the parameters before passing the call on, so `sent[n]` belongs to the call that
  // `answer(n)` answers.
  engine.client.call = ((method, params) => {
    sent.push(params)
    return call(method, params)
  }) as typeof call
  const list = new ImageList('s1')
  const desk = new GraphDesk(engine.client, 's1', list, 'image')
  list.watch(engine.client)
  // Call 0 is the list's first read, so the calls of the tests start at 1.
  await engine.answer(0, { graphs: [entry(1, 'old')], runs: [], results: [] })
  const type = (text: string) => desk.edit('idea', (node) => ({ ...node, params: { text } }))
  const shownText = () => desk.shown.graph?.nodes[0]?.params.text
  return { ...engine, sent, desk, type, shownText }
}

test('what is typed during a save stays unsaved, on top of what was saved', async () => {
  const { answer, sent, desk, type, shownText } = await setUp()
  type('one')
  const saving = desk.save()
  type('two')
  await answer(1, { graph: entry(2, 'one') })
  await saving
  // The draft is no longer the one that was sent, so it stays and only its base moves to version
  // 2. The saved note is left out because something is still unsaved.
  expect([desk.state.draft?.base, desk.state.note, shownText()]).toEqual([2, undefined, 'two'])

  const savingAgain = desk.save()
  await answer(2, { graph: entry(3, 'two') })
  await savingAgain
  expect(sent[2]).toMatchObject({ base: 2, graph: graphOf('two') })
  expect(desk.state).toMatchObject({ draft: undefined, note: { text: IMG.saved } })
  // The next edit starts from the saved graph, also before the list has been read again.
  type('three')
  // The draft is gone, so the base comes from the entry that the save put into the list.
  expect(desk.state.draft?.base).toBe(3)
})

test("the AI's change keeps the unsaved copy and starts no run; a save replaces it while the warning is shown", async () => {
  const { answer, calls, sent, desk, type, shownText } = await setUp()
  type('mine')
  const running = desk.run(undefined)
  await answer(1, { graph: entry(5, 'of the AI'), conflict: true })
  await running
  // Two calls are the list and the save. The conflict ends the action before image.run is sent.
  expect([calls.length, desk.state.note?.text, shownText()]).toEqual([2, IMG.conflict, 'mine'])

  // The warning holds the version that a save may replace. Without it, the next save sends base 1
  // again and meets the same conflict.
  desk.pick('ad') // takes the warning away
  const saving = desk.save()
  await answer(2, { graph: entry(5, 'of the AI'), conflict: true })
  await saving

  // The second warning is still shown, so this save sends base 5 and goes through, and the run
  // follows.
  const runningAgain = desk.run('laptop', { force: ['idea'] })
  await answer(3, { graph: entry(6, 'mine') })
  await answer(4, { runId: 'r', approvalId: 'a' })
  await runningAgain
  expect(sent.slice(2)).toMatchObject([
    { base: 1 },
    { base: 5 },
    { name: 'ad', force: ['idea'], on: 'laptop' },
  ])
  const decided = (id: string) => desk.handleEvent({ type: 'approval.decided', approval: { id } as Approval })
  // Only the approval named in the note removes it, so another one leaves it in place.
  decided('another')
  expect(desk.state).toMatchObject({ busy: false, draft: undefined, note: { text: IMG.asked } })
  decided('a')
  expect(desk.state.note).toBeUndefined()
})

test('a click runs the version and the price that its button showed, and asks for the price again when refused', async () => {
  const { answer, sent, desk, type } = await setUp()
  const quote = { version: 1, usd: 0.013 }
  const running = desk.run(undefined, { quote })
  // Nothing is unsaved, so the run itself is call 1. Its refusal makes the list read again as call
  // 2.
  await answer(1, new Error('비용이 바뀌었어요'))
  await answer(2, { graphs: [entry(2, 'of the AI')], runs: [], results: [] })
  await running
  expect(sent[1]).toEqual({ sessionKey: 's1', name: 'ad', version: 1, usd: 0.013 })
  expect(desk.state).toMatchObject({ refusals: 1, note: { text: '비용이 바뀌었어요' } })

  type('mine') // With unsaved changes the button shows no price.
  const savingAndRunning = desk.run(undefined, { quote })
  await answer(3, { graph: entry(3, 'mine') })
  await answer(4, { runId: 'r' })
  await savingAndRunning
  // The quote belonged to the graph before the edit, so the run sends the version just saved and
  // no price.
  expect(sent[4]).toEqual({ sessionKey: 's1', name: 'ad', version: 3 })
})

test('a stop that does not arrive says so', async () => {
  const { answer, desk } = await setUp()
  // The desk clears its note before the call, so the note checked below can only come from the
  // failure.
  const stopping = desk.cancel({ id: 'r' } as FlowRun)
  await answer(1, new Error('연결이 끊겼어요'))
  await stopping
  expect(desk.state.note).toMatchObject({ tone: 'failed', text: IMG.notStopped('연결이 끊겼어요') })
})

test('screens of one place share the unsaved copy, also with a save that its screen has left running', async () => {
  const { answer, desk, type } = await setUp()
  const leave = desk.open('here')
  type('mine')
  const saving = desk.save()
  await answer(1, new Error('디스크가 가득 찼어요'))
  await saving
  expect(desk.state).toMatchObject({ note: { tone: 'failed', text: '디스크가 가득 찼어요' } })
  const savingAgain = desk.save()
  // Leaving keeps the first desk subscribed until its open save has ended, so it can still pass on
  // the new base.
  leave()

  const next = await setUp()
  onTestFinished(next.desk.open('here'))
  expect(next.shownText()).toBe('mine')
  next.type('more')
  // This answers the first desk's save. Its draft is "more" by now, so it keeps that text, takes
  // base 2 and shares both with the second desk.
  await answer(2, { graph: entry(2, 'mine') })
  await savingAgain
  expect([next.desk.state.draft?.base, next.shownText()]).toEqual([2, 'more'])

  // The window of this screen crashes, so it never closes its desk.
  const last = await setUp()
  onTestFinished(last.desk.open('here'))
  expect(last.shownText()).toBe('more')
  // Discarding on one screen clears the shared copy, so the draft of the other open desk goes too.
  last.desk.discard()
  expect(next.desk.state.draft).toBeUndefined()
})
