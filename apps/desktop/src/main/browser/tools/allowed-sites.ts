import { BROWSER_SERVER, fields } from '@pelmoria/contract'

interface AllowedCall {
  tool: string
  input: unknown
  /** Null for a page without a site. */
  site: string | null
}

/** An allowed call begins at once. One that has not by then was stopped or withdrawn, and never will. */
const BEGINS_WITHIN_MS = 60_000

/** The site for which each acting call was allowed, until the call begins. Its page may move on in between. */
export class AllowedSites {
  private readonly conversations = new Map<string, (AllowedCall & { at: number })[]>()

  add(sessionKey: string, call: AllowedCall): void {
    this.conversations.set(sessionKey, [...this.waiting(sessionKey), { ...call, at: performance.now() }])
  }

  /** Whether the call may begin on the site. One that was allowed without a question is tied to none. */
  admits(sessionKey: string, name: string, input: object, site: string | null): boolean {
    const waiting = this.waiting(sessionKey)
    // Agents send several calls at once, and the input tells them apart.
    const same = waiting.filter(
      (call) =>
        call.tool === `mcp__${BROWSER_SERVER}__${name}` &&
        Object.entries(input).every(([field, value]) => fields(call.input)[field] === value),
    )
    const begun = same.find((call) => call.site === site) ?? same[0]
    if (!begun) return true
    this.conversations.set(
      sessionKey,
      waiting.filter((call) => call !== begun),
    )
    return begun.site === site
  }

  forget(sessionKey: string): void {
    this.conversations.delete(sessionKey)
  }

  private waiting(sessionKey: string) {
    const earliest = performance.now() - BEGINS_WITHIN_MS
    return (this.conversations.get(sessionKey) ?? []).filter(({ at }) => at > earliest)
  }
}
