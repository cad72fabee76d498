import type { FlowGraph, FlowNode } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { layout } from './layout'
import { summaryOf } from './summary'

const node = (id: string, more: Partial<FlowNode> = {}): FlowNode => ({
  id,
  kind: 'resize',
  where: 'local',
  params: {},
  ...more,
})
const placesOf = (nodes: FlowNode[], ...edges: string[]) => {
  const graph: FlowGraph = {
    nodes,
    edges: edges.map((edge) => ({ from: edge.charAt(0), to: edge.charAt(1), port: 'image', type: 'image' })),
  }
  return Object.fromEntries([...layout(graph)].map(([id, { x, y }]) => [id, `${x} ${y}`]))
}

test('nodes stand in the column of their longest way from a source, each column from the top', () => {
  const nodes = ['a', 'b', 'c', 'd'].map((id) => node(id))
  expect(placesOf(nodes, 'ab', 'bc', 'ac')).toEqual({ a: '0 0', b: '230 0', c: '460 0', d: '0 110' })
})

test('a stored place holds and still takes up a row; a circle ends', () => {
  const nodes = [node('a', { pos: { x: 7, y: 8 } }), node('b'), node('c'), node('d')]
  expect(placesOf(nodes, 'cd', 'dc')).toEqual({ a: '7 8', b: '0 110', c: '460 0', d: '230 0' })
})

test.each<[Partial<FlowNode>, string]>([
  [{ kind: 'prompt', params: { text: `${'가'.repeat(59)}🍓` } }, '가'.repeat(59)],
  [
    { kind: 'generate', model: 'openai/gpt', params: { quality: 'high', aspect_ratio: '1:1' } },
    'gpt · high · 1:1',
  ],
  [{ kind: 'mask', params: { source: 'subject', shapes: [1] } }, 'subject'],
  [{ kind: 'mask', params: { shapes: [1, 2, 3, 4, 5] } }, 'shapes 5'],
  [{ kind: 'mask' }, 'shapes'],
  [{ kind: 'composite', params: { width: 1080, layer1: { x: 1 } } }, 'width 1080 · layer1 …'],
])('%j reads "%s"', (more, summary) => {
  expect(summaryOf(node('a', more))).toBe(summary)
})
