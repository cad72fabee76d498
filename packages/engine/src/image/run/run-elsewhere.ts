import type { ResultStore } from '../cache/result-store'
import type { NodeResult } from '../flow/run-context'
import type { Execution } from './execution'
import { RUN_COPY } from './texts'

/** Has another PC do a node's work. Its results are kept here as if they were made here. */
export const runElsewhere = async (
  { options, node, kind, inputs, signal, spending, note }: Execution,
  pc: string,
  store: ResultStore,
): Promise<NodeResult> => {
  const { remote, models, force, name, by } = options
  if (!remote) throw new Error(RUN_COPY.noRemote)
  const model = models.find(({ id }) => id === node.model)
  const images = inputs.image?.length ?? 0
  const estimateUsd = (model && (await kind.estimate?.(node, model, images, inputs))) ?? 0
  const { images: made, ...answer } = await remote({
    ...{ node, inputs, pc, signal, note, by, estimateUsd },
    force: force.includes(node.id),
    graph: name,
  })
  spending.usd += answer.costUsd
  note()
  return { values: await store.keep(made), ...answer }
}
