import type { FlowGraph, FlowRun } from '@pelmoria/contract'
import { Position } from '@xyflow/react'
import { useLayoutEffect, useMemo, useRef } from 'react'
import { CARD, layout } from './layout'
import type { CardNode } from './node-card'

const MIDDLE = { y: CARD.height / 2, width: 1, height: 1 }

/**
 * React Flow hides a new card until it has measured it, and sometimes never shows it. All cards have the same size, so
 * it is given here.
 */
const MEASURED = {
  ...CARD,
  measured: CARD,
  handles: [
    { type: 'target', position: Position.Left, x: 0, ...MIDDLE },
    { type: 'source', position: Position.Right, x: CARD.width - 1, ...MIDDLE },
  ],
} satisfies Partial<CardNode>

const looksLike = (one: CardNode, other: CardNode): boolean =>
  one.data.node === other.data.node &&
  one.data.state === other.data.state &&
  one.data.costUsd === other.data.costUsd &&
  one.selected === other.selected &&
  one.position.x === other.position.x &&
  one.position.y === other.position.y

/**
 * One card for each node. An unchanged card stays the same object, since React Flow renders each new one again, at
 * every letter typed and every step of a run.
 */
export const useCardNodes = (
  graph: FlowGraph,
  run: FlowRun | undefined,
  selected: string | undefined,
  onSelect: (id: string) => void,
): CardNode[] => {
  const drawn = useRef<readonly CardNode[]>([])
  const cards = useMemo(() => {
    const places = layout(graph)
    return graph.nodes.map((node, index): CardNode => {
      const { state, costUsd } = run?.nodes[node.id] ?? {}
      const card: CardNode = {
        id: node.id,
        type: 'card',
        ...MEASURED,
        position: places.get(node.id) ?? { x: 0, y: 0 },
        selected: node.id === selected,
        data: { node, state, costUsd, onSelect },
      }
      const before = drawn.current[index]
      return before && looksLike(before, card) ? before : card
    })
  }, [graph, run, selected, onSelect])
  useLayoutEffect(() => {
    drawn.current = cards
  })
  return cards
}
