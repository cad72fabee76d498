import { randomUUID } from 'node:crypto'
import type { AgentEvent, AgentResult, ImageInput } from './agent'
import type { Channel } from './channel'

export interface TurnEnd extends Partial<AgentResult> {
  text: string
  /** Set if the agent is idle after the turn and waits for the next message. */
  idle?: true
}

const LONG = 10_000

/** One message of the person and its answer. */
export class Turn {
  /** Ends the turn; only the first call counts. Null sends no result, for example when the agent has exited. */
  end!: (end: TurnEnd | null | Promise<TurnEnd>) => void
  readonly ended = new Promise<TurnEnd | null>((resolve) => {
    this.end = resolve
  })

  constructor(
    readonly text: string,
    readonly images: readonly ImageInput[] = [],
    /** The id by which the sender recognizes the answer. */
    readonly messageId: string = randomUUID(),
  ) {}

  /** Whether the text alone may be too long for a model. */
  get isLong(): boolean {
    return this.text.length >= LONG
  }
}

interface TurnWorker<T extends Turn> {
  events: Channel<AgentEvent>
  /** Turns begin after this has resolved. */
  ready: Promise<void>
  begin(turn: T): void
  onEnd(): void
}

/** Queues messages for an agent that works on one at a time. */
export class Turns<T extends Turn> {
  current: T | undefined
  unanswered = 0
  private latest = Promise.resolve()

  constructor(private readonly worker: TurnWorker<T>) {}

  /** Resolves when every message has its answer. */
  get answered(): Promise<void> {
    return this.latest
  }

  add(turn: T): string {
    this.unanswered++
    this.latest = this.latest.then(() => this.runTurn(turn))
    return turn.messageId
  }

  private async runTurn(turn: T): Promise<void> {
    const { events, ready, begin, onEnd } = this.worker
    await ready
    this.current = turn
    begin(turn)
    const end = await turn.ended
    this.current = undefined
    this.unanswered--
    onEnd()
    if (!end) return
    const { idle, ...result } = end
    events.push({
      kind: 'result',
      ok: false,
      error: null,
      resetsAt: null,
      ...result,
      answers: [turn.messageId],
    })
    if (idle) events.push({ kind: 'idle' })
  }
}
