import type { ResultStore } from '../cache/result-store'
import type { NodeResult } from '../flow/run-context'
import { estimateOf } from './check-price'
import type { Execution } from './execution'
import { RUN_COPY } from './texts'

/** Has another PC do a node's work. Its results are kept here as if they were made here. */
export const runElsewhere = async (
  execution: Execution,
  pc: string,
  store: ResultStore,
): Promise<NodeResult> => {
  const { options, node, inputs, signal, spending, note } = execution
  const { remote, force, name, by } = options
  if (!remote) throw new Error(RUN_COPY.noRemote)
  const { images: made, ...answer } = await remote({
    ...{ node, inputs, pc, signal, note, by },
    estimateUsd: await estimateOf(execution),
    force: force.includes(node.id),
    graph: name,
  })
  spending.usd += answer.costUsd
  note()
  return { values: await store.keep(made), ...answer }
}
