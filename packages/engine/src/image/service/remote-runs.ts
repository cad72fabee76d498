import type { PricedStep } from '../spend/image-spend'
import type { ImageDeps } from './image-deps'
import { exceededCaps, exceedsMore, runsUnasked } from './spend-caps'

/** A node that another PC of the person wants to have run here. */
export interface OfferedNode {
  /** The job's id. */
  job: string
  /** The sending PC. */
  from: { name: string }
  request: { graph: string; node: object }
  usd: number
  /** The steps that have to be paid. */
  steps: readonly PricedStep[]
  summary: string
  signal: AbortSignal
  /** Size of the model's files if they have to be downloaded first. */
  downloadBytes?: number
}

/**
 * Decides whether the node runs. Within the allowance for other PCs it runs unasked, otherwise the person is asked. If
 * it runs, its price is reserved.
 */
export const remoteDecide = async (
  offered: OfferedNode,
  { spend, ask }: Pick<ImageDeps, 'spend' | 'ask'>,
): Promise<'run' | 'declined'> => {
  const { job, from, request, usd, steps, summary, signal, downloadBytes } = offered
  if (!spend.settings().remote.accept) return 'declined'
  /** Reserves the price and accepts the node. */
  const run = () => {
    spend.reserve({ runId: job, sessionKey: null }, steps)
    return 'run' as const
  }
  if (!downloadBytes && (steps.length === 0 || runsUnasked(spend, steps, null))) return run()

  for (;;) {
    if (signal.aborted) return 'declined'
    const passed = exceededCaps(spend, steps, null)
    const asked = ask(null, 'image:remote', summary + (passed[0]?.note ?? ''), {
      from: from.name,
      graph: request.graph,
      node: request.node,
      usd,
      ...(downloadBytes && { downloadBytes }),
    })
    const close = () => asked.close()
    signal.addEventListener('abort', close, { once: true })
    const agreed = await asked.done
    signal.removeEventListener('abort', close)
    if (!agreed) return 'declined'
    // Other runs may have spent money while the card was open. Ask again if this one would now exceed a limit that the
    // card did not name.
    if (!exceedsMore(exceededCaps(spend, steps, null), passed)) return run()
  }
}
