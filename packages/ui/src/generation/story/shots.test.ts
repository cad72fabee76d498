/*
 * Checks how shots are ordered, how their pictures are found and how the camera line is built, on
 * small graphs written as strings. `graphOf` turns such strings into a graph with just enough data
 * for these functions.
 */
import type { FlowGraph, NodeKindName } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { cameraLine, picturesOf, shotsInOrder } from './shots'

/** Nodes as "id:kind", edges as "from>to.port". */
const graphOf = (nodes: string, edges: string, params: Record<string, object> = {}): FlowGraph => ({
  nodes: nodes.split(' ').map((node) => {
    const [id = '', kind] = node.split(':')
    return { id, kind: kind as NodeKindName, where: 'cloud', params: { ...params[id] } }
  }),
  edges: edges.split(' ').map((edge) => {
    // `s3>k3.prompt` becomes from `s3`, to `k3`, port `prompt`, so ids must not contain `>` or a
    // dot.
    const [from = '', to = '', port = ''] = edge.split(/[>.]/)
    return { from, to, port, type: 'text' }
  }),
})

// The first edge into `cut` leads from t3 over v3 to s3, the next from v1 to s1. On the board, k3
// leads to s3 again, which is dropped as a duplicate, and s2 is joined directly. Nothing uses s4.
test('shots stand as the film cuts them, however far from it, and unused ones last', () => {
  const graph = graphOf(
    's1:shot s2:shot s3:shot s4:shot k3:generate v1:text_to_video v3:image_to_video t3:trim cut:concat board:output',
    's1>v1.prompt s3>k3.prompt k3>v3.image s3>v3.prompt v3>t3.video t3>cut.video v1>cut.video k3>board.image s2>board.image',
  )
  expect(shotsInOrder(graph).map(({ id }) => id)).toEqual(['s3', 's1', 's2', 's4'])
  expect(picturesOf(graph, 's3')).toEqual(['k3', 'v3'])
})

// Here a and b feed each other, c has no input, and `gone` is no node at all.
test('the search for a shot ends in a circle and at a clip without one', () => {
  const graph = graphOf(
    's1:shot a:trim b:trim c:video_input cut:concat',
    'a>b.video b>a.video a>cut.video c>cut.video gone>cut.video',
  )
  expect(shotsInOrder(graph).map(({ id }) => id)).toEqual(['s1'])
})

// `constructor` exists on every plain object, so it would show up if labels were looked up without
// an own-property check.
test('the camera line names what the tables know and who is in the shot, but no style', () => {
  const graph = graphOf('s:shot a:card b:card', 'a>s.card b>s.card', {
    s: { size: 'close_up', angle: 'low', move: 'constructor', lens: 35 },
    a: { role: 'character', name: '민아' },
    b: { role: 'style', name: '필름' },
  })
  const [shot] = graph.nodes
  expect(shot && cameraLine(graph, shot)).toBe('클로즈업 · 로 앵글 · 35mm — 민아')
})
