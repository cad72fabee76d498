/*
 * Draws one node of the graph as a button between two invisible edge handles. The card's data
 * brings the node, its state and cost in the run, and a callback. A click only reports the node's
 * id; the outline comes back through React Flow's `selected` prop. Without a state the card has
 * the plain border and no state line.
 */
import type { FlowNode, NodeState } from '@pelmoria/contract'
import { Handle, type Node, type NodeProps, Position } from '@xyflow/react'
import { memo } from 'react'
import { BusyDot, classes } from '../../kit'
import { NODE_STATE, nodeTitle } from '../labels'
import { usd } from '../money'
import { summaryOf } from './summary'

/**
 * React Flow wants node data that is assignable to a string-keyed record, which a plain interface
 * is not.
 */
interface Card extends Record<string, unknown> {
  node: FlowNode
  /** The node's state in the run, if it takes part. */
  state?: NodeState
  /**
   * Shown only after the state text. Zero is left out, as the check is for a truthy value.
   */
  costUsd?: number
  onSelect: (id: string) => void
}

export type CardNode = Node<Card, 'card'>

const PLAIN = 'border'
/**
 * A full record, so a new state does not compile until it has a ring.
 */
const STATE_RING: Readonly<Record<NodeState, string>> = {
  running: 'border-2 border-info',
  done: 'border border-success',
  failed: 'border-2 border-danger',
  cached: PLAIN,
  skipped: PLAIN,
  cancelled: PLAIN,
  waiting: PLAIN,
}

const STATE_TEXT: Partial<Record<NodeState, string>> = {
  running: 'text-info',
  done: 'text-success',
  failed: 'text-danger',
}

/** One node of the graph, with its state in the run. */
export const NodeCard = memo(
  ({ data: { node, state, costUsd, onSelect }, selected }: NodeProps<CardNode>) => (
    <>
      <Handle type="target" position={Position.Left} isConnectable={false} className="invisible" />
      <button
        type="button"
        aria-pressed={selected}
        onClick={() => onSelect(node.id)}
        className={classes(
          'graph-card pointer-events-auto',
          state ? STATE_RING[state] : PLAIN,
          selected && 'outline-2 outline-offset-2 outline-accent-text',
        )}
      >
        <strong>{nodeTitle(node.kind, node.id)}</strong>
        <span className="text-muted-foreground">{summaryOf(node)}</span>
        {state && (
          <span className={classes('flex items-center gap-1.5 font-medium', STATE_TEXT[state])}>
            {state === 'running' && <BusyDot />}
            {NODE_STATE[state]}
            {costUsd ? ` · ${usd(costUsd)}` : ''}
          </span>
        )}
      </button>
      <Handle type="source" position={Position.Right} isConnectable={false} className="invisible" />
    </>
  ),
)
