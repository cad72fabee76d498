import type { FlowEdge } from '@pelmoria/contract'
import type { FlowValue, NodeInputs } from '../flow/flow-value'

/** The values that arrive at a node, by port and in the order of the edges. */
export const inputsOf = (
  { edges }: { edges: readonly FlowEdge[] },
  nodeId: string,
  outputs: ReadonlyMap<string, readonly FlowValue[]>,
): NodeInputs => {
  const inputs: NodeInputs = {}
  for (const { from, to, port } of edges) {
    if (to !== nodeId) continue
    inputs[port] ??= []
    inputs[port].push(...(outputs.get(from) ?? []))
  }
  return inputs
}
