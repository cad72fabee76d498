import type { ImageDeps } from './image-deps'
import { ROUNDING_USD, type SpendCaps } from './spend-caps'

/** A node that another PC of the person wants to have run here. */
export interface OfferedNode {
  /** The sending PC. */
  from: { name: string }
  request: { graph: string; node: object }
  usd: number
  /** Promised to jobs that were accepted and have not been booked. */
  reservedUsd: number
  summary: string
  signal: AbortSignal
  /** Of the model's files, when they must be fetched first. */
  downloadBytes?: number
}

/** Whether it runs: unasked within the allowance that the person set for their other PCs, else when they agree. */
export const remoteDecide = async (
  offered: OfferedNode,
  { spend, ask }: Pick<ImageDeps, 'spend' | 'ask'>,
  caps: SpendCaps,
): Promise<'run' | 'declined'> => {
  const { from, request, usd, summary, signal, downloadBytes } = offered
  const { accept, autoUsd } = spend.settings().remote
  if (!accept) return 'declined'
  if (!(usd > 0) && !downloadBytes) return 'run'

  const held = Math.max(0, offered.reservedUsd)
  const passed = caps.passed({ usd, promisedUsd: held })
  const within = spend.today('remote') + held + usd <= autoUsd + ROUNDING_USD
  if (!downloadBytes && passed.length === 0 && within) return 'run'
  if (signal.aborted) return 'declined'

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
  return agreed ? 'run' : 'declined'
}
