/*
 * Checks topoOrder with one-letter nodes and two-letter edges: "ab" leads from a to b. A cycle
 * gives undefined, since `?.` turns null into it.
 */
import { expect, it } from 'vitest'
import { topoOrder } from './topo-order'

const order = (nodes: string, ...edges: string[]) =>
  topoOrder(
    [...nodes].map((id) => ({ id })),
    edges.map(([from = '', to = '']) => ({ from, to })),
  )?.join('')

// In the second case a and c start; a frees b, then c frees e before d, as its edges are listed:
// "acbed".
it.each([
  ['dcba', ['ab', 'bc'], 'dabc'],
  ['abcde', ['ce', 'cd', 'ab'], 'acbed'],
  ['abc', ['ac', 'ac', 'bc'], 'abc'],
  ['abc', ['ab', 'bb'], undefined],
  ['abc', ['bc', 'cb'], undefined],
])('runs %s with %j in the order %s', (nodes, edges, expected) => {
  expect(order(nodes, ...edges)).toBe(expected)
})
