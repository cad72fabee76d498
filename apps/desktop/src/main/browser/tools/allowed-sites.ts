import { BROWSER_SERVER, fields } from '@pelmoria/contract'

interface AllowedCall {
  tool: string
  input: unknown
  /** Null for a page without a site. */
  site: string | null
}

/** The site for which each acting call was allowed, until the call begins. Its page may move on in between. */
export class AllowedSites {
  private readonly conversations = new Map<string, AllowedCall[]>()

  add(sessionKey: string, call: AllowedCall): void {
    this.conversations.set(sessionKey, [...(this.conversations.get(sessionKey) ?? []), call])
  }

  /** Whether the call may begin on the site. One that was allowed without a question is tied to none. */
  admits(sessionKey: string, name: string, input: object, site: string | null): boolean {
    const waiting = this.conversations.get(sessionKey) ?? []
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
}
