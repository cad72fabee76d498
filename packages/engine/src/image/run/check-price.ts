import { JOB_COPY } from '../jobs/texts'
import type { Execution } from './execution'
import { RUN_COPY } from './texts'

/** The price of the node's model call for its actual inputs. 0 for an unknown model. */
export const estimateOf = async ({ pc, node, kind, inputs }: Execution): Promise<number> => {
  const model = pc.models.find(({ id }) => id === node.model)
  return (model && (await kind.estimate?.(node, model, inputs.image?.length ?? 0, inputs))) ?? 0
}

/**
 * Throws when the node costs more than the person has agreed to: stored results or files may have changed since the
 * plan.
 */
export const checkPrice = async (execution: Execution): Promise<void> => {
  const { options, node } = execution
  if (options.resumeOnly) throw new Error(JOB_COPY.resumed) // after a restart nobody has agreed to anything
  if ((await estimateOf(execution)) > (options.prices.get(node.id) ?? 0)) throw new Error(RUN_COPY.notPriced)
}
