import { BROWSER_SERVER, fields } from '@pelmoria/contract'

interface AllowedCall {
  tool: string
  input: unknown
  /** Null for a page without a site, such as a blank one. */
  site: string | null
}

/** An allowed call starts immediately. If it has not started after this time, it was cancelled and never will. */
const BEGINS_WITHIN_MS = 60_000

/** Remembers for which site each call was allowed, until the call starts. The page may have changed by then. */
export class AllowedSites {
  private readonly conversations = new Map<string, (AllowedCall & { at: number })[]>()

  add(sessionKey: string, call: AllowedCall): void {
    this.conversations.set(sessionKey, [...this.waitingCalls(sessionKey), { ...call, at: performance.now() }])
  }

  /**
   * Whether the call may start on the site; uses up the call's approval. A call that needed none may start anywhere.
   */
  admits(sessionKey: string, name: string, input: object, site: string | null): boolean {
    const waiting = this.waitingCalls(sessionKey)
    // Agents send several calls at once. The input tells which approval belongs to which call.
    const sameCalls = waiting.filter(
      (call) =>
        call.tool === `mcp__${BROWSER_SERVER}__${name}` &&
        Object.entries(input).every(([field, value]) => fields(call.input)[field] === value),
    )
    const approvedCall = sameCalls.find((call) => call.site === site) ?? sameCalls[0]
    if (!approvedCall) return true
    this.conversations.set(
      sessionKey,
      waiting.filter((call) => call !== approvedCall),
    )
    return approvedCall.site === site
  }

  forget(sessionKey: string): void {
    this.conversations.delete(sessionKey)
  }

  /** The allowed calls that may still start. */
  private waitingCalls(sessionKey: string) {
    const earliest = performance.now() - BEGINS_WITHIN_MS
    return (this.conversations.get(sessionKey) ?? []).filter(({ at }) => at > earliest)
  }
}
