import { bounded } from '../core'
import type { AgentChildOptions } from './agent'
import type { ToolCall } from './command-call'

/** The approval cards of one agent child that wait for the person. */
export class ApprovalCards {
  private readonly open = new Map<string, AbortController>()

  constructor(
    private readonly canUseTool: AgentChildOptions['canUseTool'],
    /** Called when the person edited a call's input before allowing it, since this agent cannot run an edited call. */
    private readonly onEdited: () => void,
  ) {}

  /**
   * Checks the calls one after the other. Resolves with true if the person or the rules allow all of them with their
   * inputs unchanged.
   */
  async allowed(requestId: unknown, calls: ToolCall[]): Promise<boolean> {
    const card = new AbortController()
    this.open.set(String(requestId), card)
    try {
      for (const call of calls) {
        if (!(await this.allows(call, card.signal))) return false
      }
      return !card.signal.aborted
    } catch {
      return false // The check failed, or the request was closed.
    } finally {
      this.open.delete(String(requestId))
    }
  }

  /** Closes the card of a request when the agent no longer waits for the answer. */
  close(requestId: unknown): void {
    this.open.get(String(requestId))?.abort()
  }

  closeAll(): void {
    for (const card of this.open.values()) card.abort()
  }

  private async allows({ tool, input, alwaysAsk }: ToolCall, signal: AbortSignal): Promise<boolean> {
    const how = alwaysAsk && { alwaysAsk }
    const decision = await bounded(this.canUseTool(tool, input, signal, undefined, how), { signal })
    if (decision.behavior !== 'allow') return false
    const { updatedInput = input } = decision
    if (JSON.stringify(updatedInput) === JSON.stringify(input)) return true
    this.onEdited() // this agent cannot run an edited call
    return false
  }
}
