import { setMaxListeners } from 'node:events'
import type { EngineEvent } from '@pelmoria/contract'
import { bounded, Stopped, TimedOut } from '../../core'
import type { CheckConversation } from '../../sessions'
import { CHECK_COPY } from '../texts'
import type { RunnerDeps } from './runner-deps'

const ASK_TIMEOUT_MS = 30 * 60_000

/** Asks the AI the questions of checks, each in a conversation of its own. */
export class CheckAsks {
  /** The running questions. Each is removed after its conversation has closed. */
  private readonly live = new Set<Promise<string>>()
  private readonly stopping = new AbortController()

  constructor(private readonly deps: Pick<RunnerDeps, 'clock' | 'emit' | 'openSession'>) {
    setMaxListeners(0, this.stopping.signal) // One listener for each running question.
  }

  /** `failWhenLimited` is for when the person is waiting: fails at once if all logins have reached their limit. */
  ask(prompt: string, cwd: string, { failWhenLimited = false } = {}): Promise<string> {
    const { signal } = this.stopping
    if (signal.aborted) return Promise.reject(new Error(CHECK_COPY.noAnswer))
    const asking: Promise<string> = this.converse(prompt, cwd, failWhenLimited)
      .then((answer) => {
        // The engine is stopping. The check could no longer store or post the result.
        if (signal.aborted) throw new Error(CHECK_COPY.noAnswer)
        return answer
      })
      .finally(() => this.live.delete(asking))
    this.live.add(asking)
    return asking
  }

  async stop(): Promise<void> {
    this.stopping.abort()
    await Promise.allSettled(this.live)
  }

  private async converse(prompt: string, cwd: string, failWhenLimited: boolean): Promise<string> {
    const { clock, emit, openSession } = this.deps
    let conversation: CheckConversation | undefined
    const answer = new Promise<string>((resolve, reject) => {
      const fail = (why: string) => reject(new Error(why))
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
    try {
      return await bounded(answer, { signal: this.stopping.signal, ms: ASK_TIMEOUT_MS, clock })
    } catch (error) {
      if (error instanceof TimedOut) throw new Error(CHECK_COPY.timeout)
      throw error instanceof Stopped ? new Error(CHECK_COPY.noAnswer) : error
    } finally {
      await conversation?.close().catch((error) => console.error('[pelmoria] could not close a check', error))
    }
  }
}
