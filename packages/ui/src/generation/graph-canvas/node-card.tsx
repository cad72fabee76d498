import type { FlowNode, FlowRunNode, NodeState } from '@pelmoria/contract'
import { Handle, type Node, type NodeProps, Position } from '@xyflow/react'
import { memo } from 'react'
import { BusyDot, classes } from '../../kit'
import { NODE_STATE, nodeTitle } from '../labels'
import { usd } from '../money'
import { summaryOf } from './summary'

export type CardNode = Node<{ node: FlowNode; inRun?: FlowRunNode; onSelect: (id: string) => void }, 'card'>

const PLAIN = 'border'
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

/** One step of the graph, with how it stands in the run. */
export const NodeCard = memo(({ data: { node, inRun, onSelect }, selected }: NodeProps<CardNode>) => (
  <>
    <Handle type="target" position={Position.Left} isConnectable={false} className="invisible" />
    <button
      type="button"
      aria-pressed={selected}
      onClick={() => onSelect(node.id)}
      className={classes(
        'graph-card pointer-events-auto',
        inRun ? STATE_RING[inRun.state] : PLAIN,
        selected && 'outline-2 outline-offset-2 outline-accent-text',
      )}
    >
      <strong>{nodeTitle(node.kind, node.id)}</strong>
      <span className="text-muted-foreground">{summaryOf(node)}</span>
      {inRun && (
        <span className={classes('flex items-center gap-1.5 font-medium', STATE_TEXT[inRun.state])}>
          {inRun.state === 'running' && <BusyDot />}
          {NODE_STATE[inRun.state]}
          {inRun.costUsd !== 0 && ` · ${usd(inRun.costUsd)}`}
        </span>
      )}
    </button>
    <Handle type="source" position={Position.Right} isConnectable={false} className="invisible" />
  </>
))
