import { JOB_COPY } from '../jobs/texts'
import type { Execution } from './execution'
import { RUN_COPY } from './texts'

/** What the node's model will cost, now that its inputs are known; nothing for a model that is not listed here. */
export const estimateOf = async ({ pc, node, kind, inputs }: Execution): Promise<number> => {
  const model = pc.models.find(({ id }) => id === node.model)
  return (model && (await kind.estimate?.(node, model, inputs.image?.length ?? 0, inputs))) ?? 0
}

/** Fails unless the person has agreed to the node's price: since the plan, kept results or files may have changed. */
export const checkPrice = async (execution: Execution): Promise<void> => {
  const { options, node } = execution
  if (options.resumeOnly) throw new Error(JOB_COPY.resumed) // after a restart nobody has agreed to anything
  if ((await estimateOf(execution)) > (options.prices.get(node.id) ?? 0)) throw new Error(RUN_COPY.notPriced)
}
