import type { Clock } from '../../core'
import { type ExceededCap, exceedsMore, ROUNDING_USD } from './spend-caps'

/** How long an agent may wait with its run after the approval. */
const QUOTE_TTL_MS = 30 * 60_000

export interface RunQuote {
  /** Hash of the planned graph. */
  hash: string
  usd: number
  /** The nodes whose code the approval card shows. */
  code: readonly string[]
  /** The spending limits that the run exceeds. */
  caps: readonly ExceededCap[]
}

/** Which call a quote is for. */
export interface QuotedCall {
  sessionKey: string
  cwd: string
  name: string
  force: readonly string[]
  on?: string
}

const keyOf = ({ sessionKey, cwd, name, force, on }: QuotedCall): string =>
  JSON.stringify([sessionKey, cwd, name, [...force].sort(), on ?? null])

/** The approved prices of agents' runs. Each quote is valid for one run. */
export class RunQuotes {
  private readonly quotes = new Map<string, RunQuote & { allowedAt: number }>()

  constructor(private readonly clock: Pick<Clock, 'now'>) {}

  allow(call: QuotedCall, quote: RunQuote): void {
    this.quotes.set(keyOf(call), { ...quote, allowedAt: this.clock.now() })
  }

  /** Removes the quote for a call. Returns it if it still covers the run as it is planned now. */
  take(call: QuotedCall, now: RunQuote): RunQuote | undefined {
    const key = keyOf(call)
    const quote = this.quotes.get(key)
    this.quotes.delete(key)
    const covers =
      quote &&
      this.clock.now() - quote.allowedAt <= QUOTE_TTL_MS &&
      isSameRun(quote, now) &&
      !exceedsMore(now.caps, quote.caps)
    return covers ? quote : undefined
  }
}

/** Whether the graph is still the one that was quoted, and costs no more. */
export const isSameRun = (quote: RunQuote, now: RunQuote): boolean =>
  now.hash === quote.hash && now.usd <= quote.usd + ROUNDING_USD
