import type { ModelAdapter, VideoRequest } from '../flow/model-adapter'
import type { MadeClips } from '../jobs/clip-wait'
import { runsUnasked } from '../service/spend-caps'
import { checkPrice } from './check-price'
import type { Execution } from './execution'

/**
 * Makes a node's clips with a video model. If the run is stopped and the provider does not cancel the job, the clips
 * are still made: a later run joins the job instead of paying for a new one.
 */
export const videoCall = async (
  execution: Execution,
  apiKey: string,
  { id, video }: ModelAdapter,
  request: VideoRequest,
): Promise<MadeClips> => {
  if (!video) throw new Error(`${id} makes no videos`)
  const { options, pc, node, key, step, signal, spending, keepsClip, note } = execution
  const { cwd, name: graph, by, force } = options
  return pc.clips.make({
    ...{ cwd, key, model: id, video, apiKey, request, graph, by, step, signal, keepsClip, note },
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
