import type { FlowEdge, FlowNode } from '@pelmoria/contract'

/**
 * The node ids in the order of execution, or null when the edges form a cycle. Where several nodes could go next, the
 * order in the file decides.
 */
export const topoOrder = (
  nodes: readonly Pick<FlowNode, 'id'>[],
  edges: readonly Pick<FlowEdge, 'from' | 'to'>[],
): string[] | null => {
  const waitingFor = new Map(nodes.map(({ id }) => [id, 0]))
  for (const { to } of edges) waitingFor.set(to, (waitingFor.get(to) ?? 0) + 1)
  const order = nodes.flatMap(({ id }) => (waitingFor.get(id) === 0 ? [id] : []))
  // The loop appends to the array that it iterates.
  for (const id of order) {
    for (const { from, to } of edges) {
      if (from !== id) continue
      const left = (waitingFor.get(to) ?? 0) - 1
      waitingFor.set(to, left)
      if (left === 0) order.push(to)
    }
  }
  return order.length === nodes.length ? order : null
}
