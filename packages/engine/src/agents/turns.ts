import { randomUUID } from 'node:crypto'
import type { AgentEvent, AgentResult, ImageInput } from './agent'
import type { Channel } from './channel'

export interface TurnEnd extends Partial<AgentResult> {
  text: string
  /** The agent goes on and waits for the next message. */
  idle?: true
}

const LONG = 10_000

/** One message of the person on its way through an agent. */
export class Turn {
  /** Only the first end counts. Null: there is nothing to tell, as when the agent died and its answer with it. */
  end!: (end: TurnEnd | null | Promise<TurnEnd>) => void
  readonly ended = new Promise<TurnEnd | null>((resolve) => {
    this.end = resolve
  })

  constructor(
    readonly text: string,
    readonly images: readonly ImageInput[] = [],
    /** What the sender knows the message by. */
    readonly messageId: string = randomUUID(),
  ) {}

  /** Its text alone may be more than a service takes. */
  get isLong(): boolean {
    return this.text.length >= LONG
  }
}

interface TurnWorker<T extends Turn> {
  events: Channel<AgentEvent>
  /** No turn begins before it. */
  ready: Promise<void>
  begin(turn: T): void
  onEnd(): void
}

/** The messages to an agent that works on one at a time. */
export class Turns<T extends Turn> {
  current: T | undefined
  unanswered = 0
  private latest = Promise.resolve()

  constructor(private readonly worker: TurnWorker<T>) {}

  /** Done when every message has its answer. */
  get answered(): Promise<void> {
    return this.latest
  }

  add(turn: T): string {
    this.unanswered++
    this.latest = this.latest.then(() => this.run(turn))
    return turn.messageId
  }

  private async run(turn: T): Promise<void> {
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
