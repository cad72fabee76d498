import { randomUUID } from 'node:crypto'
import { type AgentEvent, type AgentHandle, type AgentResult, Channel, type ImageInput } from '../src/agents'

/** An agent process whose events the test sends. It records all requests to it. */
export class ScriptedAgent implements AgentHandle {
  readonly events = new Channel<AgentEvent>()
  readonly sent: { id: string; text: string; images?: ImageInput[] }[] = []
  /** Texts that the program must not interpret as commands. */
  readonly verbatim: string[] = []
  private readonly read = new Set<string>()
  interrupts = 0
  closed = false

  private exit!: (end: { code: number | null }) => void
  readonly exited = new Promise<{ code: number | null }>((resolve) => {
    this.exit = resolve
  })

  send(text: string, images?: ImageInput[], id: string = randomUUID(), verbatim = false): string {
    if (verbatim) this.verbatim.push(text)
    this.sent.push({ id, text, ...(images && { images }) })
    return id
  }

  async interrupt(): Promise<void> {
    this.interrupts++
  }

  async withdraw(id: string): Promise<boolean> {
    if (this.read.has(id)) return false
    this.push({ kind: 'withdrawn', id })
    return true
  }

  async close(): Promise<void> {
    this.closed = true
    this.end(0)
    await this.exited
  }

  push(...events: AgentEvent[]): void {
    for (const event of events) {
      if (event.kind === 'picked-up') this.read.add(event.id)
      this.events.push(event)
    }
  }

  /** Ends the running turn as real agents do: with the result, then "idle". The result answers the last message. */
  answer(text: string, result: Partial<AgentResult> = {}): void {
    const latest = this.sent.at(-1)
    this.push(
      {
        kind: 'result',
        ok: true,
        text,
        error: null,
        resetsAt: null,
        answers: latest ? [latest.id] : [],
        ...result,
      },
      { kind: 'idle' },
    )
  }

  /** Simulates the end of the process. Without a code, it crashed. */
  end(code: number | null = null): void {
    this.events.end()
    this.exit({ code })
  }
}
