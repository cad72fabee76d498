import type { NodeState } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { nextStates } from './next-states'

const STATES: Record<string, NodeState> = {
  w: 'waiting',
  r: 'running',
  d: 'done',
  c: 'cached',
  f: 'failed',
  s: 'skipped',
  x: 'cancelled',
}

// One letter for each node's state in the order of execution. Edges name positions in that text.
test.each([
  ['wwwww', [], 'rrrww'],
  ['rwrwdw', [], 'rrrwdw'],
  ['wwww', ['01', '12'], 'rwwr'],
  ['fwww', ['01', '12'], 'fssr'],
  ['dcww', ['02', '12'], 'dcrr'],
  ['drww', ['02', '12', '13'], 'drww'],
  ['dfw', ['02', '12'], 'dfs'],
  ['xws', ['01', '02'], 'xss'],
])('%s with the edges %j becomes %s', (before, edges, after) => {
  expect(pass(before, edges, false)).toBe(after)
})

test('a stopped run cancels what waits, also behind a failure', () => {
  expect(pass('frww', ['02'], true)).toBe('frxx')
})

const pass = (before: string, edges: string[], aborted: boolean): string => {
  // Number-like ids, which objects list in ascending order instead of the order of execution.
  const idOf = (place: string | number) => String(9 - Number(place))
  const order = [...before].map((_, place) => idOf(place))
  const nodes = Object.fromEntries(
    [...before].map((letter, place) => [idOf(place), { state: STATES[letter] as NodeState }]),
  )
  const changes = nextStates({
    order,
    nodes,
    edges: edges.map(([from = '', to = '']) => ({ from: idOf(from), to: idOf(to) })),
    concurrency: 3,
    aborted,
  })
  const letterOf = (state?: NodeState) => Object.keys(STATES).find((letter) => STATES[letter] === state)
  return order.map((id) => letterOf(changes.get(id) ?? nodes[id]?.state)).join('')
}
