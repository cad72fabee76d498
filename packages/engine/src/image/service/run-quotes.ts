import { type PassedCap, passesMore, ROUNDING_USD } from './spend-caps'

const QUOTE_TTL_MS = 30 * 60_000

export interface RunQuote {
  /** Of the planned graph. */
  hash: string
  usd: number
  at: number
  /** The nodes whose code was shown. */
  code: readonly string[]
  /** The limits that it passes. */
  caps: readonly PassedCap[]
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

/** What agents may run, as the person has seen it or as the rules allow it. Each quote is good for one run. */
export class RunQuotes {
  private readonly quotes = new Map<string, RunQuote>()

  allow(call: QuotedCall, quote: RunQuote): void {
    this.quotes.set(keyOf(call), quote)
  }

  /** The quote for a run as it is planned now, if it still covers that. It is used up in any case. */
  take(call: QuotedCall, now: RunQuote): RunQuote | undefined {
    const key = keyOf(call)
    const quote = this.quotes.get(key)
    this.quotes.delete(key)
    const covers =
      quote && now.at - quote.at <= QUOTE_TTL_MS && isSameRun(quote, now) && !passesMore(now.caps, quote.caps)
    return covers ? quote : undefined
  }
}

/** Whether the graph is still the one that was quoted, and costs no more. */
export const isSameRun = (quote: RunQuote, now: RunQuote): boolean =>
  now.hash === quote.hash && now.usd <= quote.usd + ROUNDING_USD
