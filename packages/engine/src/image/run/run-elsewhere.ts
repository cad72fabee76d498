import type { ResultStore } from '../cache/result-store'
import type { NodeResult } from '../flow/run-context'
import { estimateOf } from './check-price'
import type { Execution } from './execution'
import { RUN_COPY } from './texts'

/** Has another PC do a node's work. Its results are kept here as if they were made here. */
export const runElsewhere = async (
  execution: Execution,
  otherPc: string,
  store: ResultStore,
): Promise<NodeResult> => {
  const { options, pc, node, inputs, signal, spending, note } = execution
  const { force, name, by } = options
  if (!pc.remote) throw new Error(RUN_COPY.noRemote)
  const { images: made, ...answer } = await pc.remote({
    ...{ node, inputs, signal, note, by },
    pc: otherPc,
    estimateUsd: await estimateOf(execution),
    force: force.includes(node.id),
    graph: name,
  })
  spending.usd += answer.costUsd
  note()
  return { values: await store.keep(made), ...answer }
}
