/*
 * Checks how the list merges pushed events with listings that arrive later. The held client leaves
 * each call open until the test answers it by its index, so a test decides which of the two comes
 * first.
 */
import type { FlowRun, GraphEntry, RunStatus } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { heldClient } from '../../../testing/held-client'
import { ImageList } from './image-list'

const run = (id: string, status: RunStatus = 'running') => ({ id, status }) as FlowRun
const graph = (name: string, updatedAt: number): GraphEntry => ({ name, graph: null, updatedAt })

const follow = () => {
  const engine = heldClient()
  const list = new ImageList('s1')
  list.watch(engine.client)
  const emitRun = (one: FlowRun) => engine.tell({ type: 'image.run', sessionKey: 's1', run: one })
  const runs = () => list.state.runs.map(({ id, status }) => `${id} ${status}`).join()
  return { ...engine, list, emitRun, runs }
}

test('two graphs that run in turn keep their places; a new run comes first', async () => {
  const { answer, emitRun, runs } = follow()
  await answer(0, { graphs: [], runs: [run('a'), run('b')], results: [] })
  // "b" and "a" are found by id and replaced where they stand; "c" has no match and goes to the
  // front.
  for (const id of ['b', 'a', 'b', 'c']) emitRun(run(id))
  expect(runs()).toBe('c running,a running,b running')
})

test('what is learnt while a list is on its way outlasts that older list', async () => {
  const { answer, tell, emitRun, runs, list, calls } = follow()
  await answer(0, { graphs: [graph('ad', 1)], runs: [], results: [] })
  tell({ type: 'image.changed', sessionKey: 's1' })
  // An event of another conversation must not start a listing, or the count at the end would be
  // higher than 4.
  tell({ type: 'turn.ended', sessionKey: 'other', status: 'done' })
  // A failed listing keeps the graphs that were already known.
  await answer(1, new Error('line lost'))
  expect(list.state).toMatchObject({ available: false, loaded: true, graphs: [{ name: 'ad' }] })

  const loaded = list.reload()
  await Promise.resolve()
  emitRun(run('a', 'done'))
  list.putGraph(graph('ad', 2))
  // This answer still has "a" running and "ad" at 1; both newer changes must win over it.
  await answer(2, { graphs: [graph('ad', 1)], runs: [run('a')], results: [] })
  await loaded
  expect([runs(), list.state.graphs]).toEqual(['a done', [graph('ad', 2)]])

  // The end of the run has loaded the list once more.
  await answer(3, { graphs: [graph('ad', 3)], runs: [], results: [] })
  expect([list.state.graphs[0]?.updatedAt, calls.length]).toEqual([3, 4])
})
