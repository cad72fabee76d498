import type { PricedStep } from '../spend/image-spend'
import type { ImageDeps } from './image-deps'
import { passedCaps, passesMore, runsUnasked } from './spend-caps'

/** A node that another PC of the person wants to have run here. */
export interface OfferedNode {
  /** Its id. */
  job: string
  /** The sending PC. */
  from: { name: string }
  request: { graph: string; node: object }
  usd: number
  /** What it would pay for. */
  steps: readonly PricedStep[]
  summary: string
  signal: AbortSignal
  /** Of the model's files, when they must be fetched first. */
  downloadBytes?: number
}

/**
 * Whether it runs: unasked within the allowance that the person set for their other PCs, else when they agree. Its money
 * is promised from then on.
 */
export const remoteDecide = async (
  offered: OfferedNode,
  { spend, ask }: Pick<ImageDeps, 'spend' | 'ask'>,
): Promise<'run' | 'declined'> => {
  const { job, from, request, usd, steps, summary, signal, downloadBytes } = offered
  if (!spend.settings().remote.accept) return 'declined'
  const run = () => {
    spend.promise({ runId: job, sessionKey: null }, steps)
    return 'run' as const
  }
  if (!downloadBytes && (steps.length === 0 || runsUnasked(spend, steps, null))) return run()

  for (;;) {
    if (signal.aborted) return 'declined'
    const passed = passedCaps(spend, steps, null)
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
    // Otherwise other runs have spent money since the card was shown.
    if (!passesMore(passedCaps(spend, steps, null), passed)) return run()
  }
}
