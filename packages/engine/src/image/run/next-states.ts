import type { FlowEdge, FlowRunNode, NodeState } from '@pelmoria/contract'

interface Pass {
  /** The nodes' ids in the order of execution. The record's keys cannot tell: objects list number-like keys first. */
  order: readonly string[]
  nodes: Readonly<Record<string, Pick<FlowRunNode, 'state'>>>
  edges: readonly Pick<FlowEdge, 'from' | 'to'>[]
  /** How many nodes may run at once. */
  concurrency: number
  aborted: boolean
}

const BROKEN: readonly NodeState[] = ['failed', 'skipped', 'cancelled']
const FINISHED: readonly NodeState[] = ['done', 'cached']

/**
 * New states for the waiting nodes. Goes in the order of execution, so that one call skips everything behind a failed
 * node.
 */
export const nextStates = ({ order, nodes, edges, concurrency, aborted }: Pass): Map<string, NodeState> => {
  const states = new Map(order.map((id) => [id, nodes[id]?.state]))
  const changes = new Map<string, NodeState>()
  const change = (id: string, state: NodeState) => {
    states.set(id, state)
    changes.set(id, state)
  }
  let free = concurrency - [...states.values()].filter((state) => state === 'running').length
  for (const id of order) {
    if (states.get(id) !== 'waiting') continue
    const sources = edges.filter(({ to }) => to === id).map(({ from }) => states.get(from) ?? 'waiting')
    if (aborted) change(id, 'cancelled')
    else if (sources.some((state) => BROKEN.includes(state))) change(id, 'skipped')
    else if (free > 0 && sources.every((state) => FINISHED.includes(state))) {
      change(id, 'running')
      free -= 1
    }
  }
  return changes
}
