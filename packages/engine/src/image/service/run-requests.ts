import { type FlowRun, fields, type MethodParams, text } from '@pelmoria/contract'
import type { ImageEstimate } from '../../approvals'
import { errorText } from '../../core'
import type { FolderEvents } from './folder-events'
import type { ImageDeps } from './image-deps'
import { type ImageRuns, newRunId } from './image-runs'
import type { PlannedRun, RunWish } from './run-plans'
import { isSameRun, type RunQuote, RunQuotes } from './run-quotes'
import { runSummary } from './run-summary'
import { exceededCaps, exceedsMore, ROUNDING_USD } from './spend-caps'
import { IMAGE_COPY } from './texts'

/** Starts runs that need no consent or that the person has agreed to. */
export class RunRequests {
  private readonly quotes: RunQuotes

  constructor(
    private readonly deps: ImageDeps,
    private readonly runs: ImageRuns,
    private readonly folders: FolderEvents,
  ) {
    this.quotes = new RunQuotes(deps.clock)
  }

  /** The price of an agent's call. After its approval, `run` may start exactly this run. */
  async estimateLine(sessionKey: string, cwd: string, input: unknown): Promise<ImageEstimate | null> {
    const { name, force, on } = fields(input)
    const wish = { cwd, name, force: Array.isArray(force) ? force.map(String) : [], on: text(on) }
    try {
      const plan = await this.runs.plan(wish)
      const quote = this.quote(sessionKey, plan)
      return {
        usd: plan.usd,
        summary: runSummary(plan, quote.caps),
        ...(quote.caps.length > 0 && { overCap: true }),
        ...(quote.code.length > 0 && { code: true }),
        allowed: () => this.quotes.allow({ sessionKey, ...plan }, quote),
      }
    } catch {
      return null // The call asks without a price and then fails with the reason.
    }
  }

  /** Starts an agent's run, if it is the one that was priced and approved. */
  async run(sessionKey: string, wish: RunWish): Promise<FlowRun> {
    const plan = await this.runs.plan(wish)
    // Synchronous from here on, or several runs could pass a limit together.
    const quote = this.quotes.take({ sessionKey, ...plan }, this.quote(sessionKey, plan))
    if (!quote) throw new Error(IMAGE_COPY.requote)
    return this.runs.begin(plan, { sessionKey, by: 'ai', code: quote.code })
  }

  /** Starts the person's run, if necessary after they have agreed to its price or its code. */
  async request(
    sessionKey: string,
    wish: RunWish,
    seen: Pick<MethodParams<'image.run'>, 'version' | 'usd'> = {},
  ): Promise<{ runId: string; approvalId?: string }> {
    const plan = await this.runs.plan(wish)
    const { version = plan.version, usd = plan.usd } = seen
    if (version !== plan.version || plan.usd > usd + ROUNDING_USD)
      throw new Error(IMAGE_COPY.changed(plan.usd))
    const quote = this.quote(sessionKey, plan)
    if (quote.caps.length === 0 && quote.code.length === 0) {
      return { runId: this.runs.begin(plan, { sessionKey, by: 'person' }).id }
    }
    this.runs.check(plan)
    const runId = newRunId()
    return { runId, approvalId: this.askApproval(runId, sessionKey, plan, quote) }
  }

  private askApproval(id: string, sessionKey: string, plan: PlannedRun, quote: RunQuote): string {
    const { deps, folders } = this
    const { cwd, name, usd, on } = plan
    const { caps, code } = quote
    const asked = deps.ask(sessionKey, 'image:run', runSummary(plan, caps), {
      graph: name,
      usd,
      ...(on !== undefined && { on }),
    })
    deps.log('image.run.asked', null, {
      id,
      graph: name,
      estimateUsd: usd,
      cap: caps[0]?.cap ?? null,
      code: code.length,
    })
    asked.done
      .then((agreed) => (agreed ? this.beginAgreed(id, sessionKey, plan, quote) : undefined))
      .catch((error: unknown) => {
        const why = errorText(error)
        deps.log('image.run.not-started', null, { id, error: why })
        deps.notify(sessionKey, IMAGE_COPY.notStarted(name, why === IMAGE_COPY.requote ? undefined : why))
        folders.changed(sessionKey, cwd)
      })
    return asked.id
  }

  private async beginAgreed(
    id: string,
    sessionKey: string,
    plan: PlannedRun,
    quote: RunQuote,
  ): Promise<void> {
    const planned = await this.runs.plan(plan)
    const now = this.quote(sessionKey, planned)
    if (!isSameRun(quote, now)) throw new Error(IMAGE_COPY.requote)
    // If other runs have spent money since the card was shown, ask again.
    if (exceedsMore(now.caps, quote.caps)) this.askApproval(id, sessionKey, planned, now)
    else this.runs.begin(planned, { sessionKey, by: 'person', id, code: quote.code })
  }

  private quote(sessionKey: string, { hash, usd, code = [], steps }: PlannedRun): RunQuote {
    return {
      hash,
      usd,
      code: code.map(({ node }) => node),
      caps: exceededCaps(this.deps.spend, steps, sessionKey),
    }
  }
}
