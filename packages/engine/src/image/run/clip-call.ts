import type { ModelAdapter } from '../flow/model-adapter'
import type { ClipRequest } from '../jobs/clip-jobs'
import { clipSource, type MadeClips } from '../jobs/clip-wait'
import { runsUnasked } from '../service/spend-caps'
import { checkPrice } from './check-price'
import type { Execution } from './execution'

/**
 * Makes a node's clips in a job of the model's provider. If the run is stopped and the provider does not cancel the job,
 * the clips are still made: a later run joins the job instead of paying for a new one.
 */
export const clipCall = async (
  execution: Execution,
  apiKey: string,
  model: ModelAdapter,
  order: Pick<ClipRequest, 'submit' | 'usd'>,
): Promise<MadeClips> => {
  const { options, pc, node, key, step, signal, spending, keepsClip, note } = execution
  const { cwd, name: graph, by, force } = options
  const source = clipSource(model, { cwd, key, apiKey })
  if (!source) throw new Error(`${model.id} makes no clips`)
  return pc.clips.make({
    ...{ ...source, ...order, model: model.id, graph, by, step, signal, keepsClip, note },
    remake: force.includes(node.id),
    checkPrice: () => checkPrice(execution),
    mayPay: (usd) =>
      pc.spend.isReserved(step) || runsUnasked(pc.spend, [{ nodeId: node.id, usd }], step.sessionKey),
    paid: (usd) => {
      spending.usd += usd
      spending.bookedUsd += usd
    },
  })
}
