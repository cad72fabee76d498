import type { EngineEvent } from '@pelmoria/contract'
import type { CheckConversation } from '../../sessions'
import { CHECK_COPY } from '../texts'
import type { RunnerDeps } from './runner-deps'

const ASK_TIMEOUT_MS = 30 * 60_000

/** Asks the AI the questions of checks, each in a conversation of its own. */
export class CheckAsks {
  /**
   * The running questions, each with a function that cancels it. An entry is removed after its conversation has closed.
   */
  private readonly live = new Map<Promise<string>, () => void>()
  private stopped = false

  constructor(private readonly deps: Pick<RunnerDeps, 'clock' | 'emit' | 'openSession'>) {}

  /** `failWhenLimited` is for when the person is waiting: fails at once if all logins have reached their limit. */
  ask(prompt: string, cwd: string, { failWhenLimited = false } = {}): Promise<string> {
    if (this.stopped) return Promise.reject(new Error(CHECK_COPY.noAnswer))
    const abort = new AbortController()
    const asking: Promise<string> = this.converse(prompt, cwd, failWhenLimited, abort.signal)
      .then((answer) => {
        // The engine is stopping. The check could no longer store or post the result.
        if (this.stopped) throw new Error(CHECK_COPY.noAnswer)
        return answer
      })
      .finally(() => this.live.delete(asking))
    this.live.set(asking, () => abort.abort())
    return asking
  }

  async stop(): Promise<void> {
    this.stopped = true
    for (const abort of this.live.values()) abort()
    await Promise.allSettled(this.live.keys())
  }

  private async converse(
    prompt: string,
    cwd: string,
    failWhenLimited: boolean,
    stop: AbortSignal,
  ): Promise<string> {
    const { clock, emit, openSession } = this.deps
    let conversation: CheckConversation | undefined
    let fail: (why: string) => void = () => {}
    const timer = clock.setTimeout(() => fail(CHECK_COPY.timeout), ASK_TIMEOUT_MS)
    timer.unref?.()
    stop.addEventListener('abort', () => fail(CHECK_COPY.noAnswer))
    try {
      return await new Promise<string>((resolve, reject) => {
        fail = (why) => reject(new Error(why))
        const said = { assistant: '', system: '', user: '' }
        conversation = openSession(cwd, (event: EngineEvent) => {
          if (event.type === 'message') {
            const { role, text, meta } = event.message
            said[role] = text
            if (failWhenLimited && meta?.kind === 'all-limited' && !said.assistant) fail(text)
          }
          if (event.type === 'account.limited') emit(event)
          if (event.type !== 'turn.ended') return
          // A failed turn also ends with an assistant message: its error.
          if (event.status === 'done' && said.assistant) resolve(said.assistant)
          else fail(said.system || said.assistant || CHECK_COPY.noAnswer)
        })
        conversation.send(prompt)
      })
    } finally {
      clock.clearTimeout(timer)
      await conversation?.close().catch((error) => console.error('[pelmoria] could not close a check', error))
    }
  }
}
