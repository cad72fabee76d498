import type { TodoItem } from '@pelmoria/contract'
import type { Clock, Log, Timer } from '../../core'
import { cut } from '../../core'
import { ERROR_MAX } from '../job-answer'
import type { BriefInput } from './brief-prompt'
import type { BriefStore } from './brief-store'
import type { BriefAnswer } from './write-brief'

/** Turns often follow each other closely. Waiting this long gives one brief for all of them. */
const BRIEF_DELAY_MS = 4000
const MAX_PARALLEL = 2

interface BriefedConversation {
  readonly projectId: string | null
  readonly title: string | null
  readonly accountId: string | null
  readonly busy: boolean
  readonly updatedAt: number
  readonly todos: TodoItem[]
}

interface BriefJobsDeps {
  briefs: BriefStore
  clock: Clock
  /** Returns the conversation if it belongs to a project. */
  session(key: string): BriefedConversation | undefined
  projectName(id: string): string
  write(input: BriefInput, context: { accountId: string | null }): Promise<BriefAnswer>
  /** Called when the conversation has a new brief. */
  changed(key: string): void
  log: Log
}

/** Keeps a short summary of each project conversation: what was done, and what comes next. */
export class BriefJobs {
  private readonly timers = new Map<string, Timer>()
  private queue: string[] = []
  private readonly writing = new Set<string>()
  private stopped = false

  constructor(private readonly deps: BriefJobsDeps) {}

  turnEnded(key: string): void {
    if (!this.stopped && this.deps.session(key)) this.schedule(key)
  }

  /** Called when somebody opens the brief. Moves it to the front of the queue. */
  request(key: string): void {
    if (!this.stopped && this.deps.session(key)) this.enqueue(key, true)
  }

  /** From now on no brief is begun or stored. */
  stop(): void {
    this.stopped = true
    for (const timer of this.timers.values()) this.deps.clock.clearTimeout(timer)
    this.timers.clear()
    this.queue = []
  }

  private schedule(key: string): void {
    const { clock } = this.deps
    const waiting = this.timers.get(key)
    if (waiting) clock.clearTimeout(waiting)
    const timer = clock.setTimeout(() => {
      this.timers.delete(key)
      this.enqueue(key, false)
    }, BRIEF_DELAY_MS)
    this.timers.set(key, timer)
  }

  private enqueue(key: string, first: boolean): void {
    const others = this.queue.filter((one) => one !== key)
    if (first) this.queue = [key, ...others]
    else if (others.length === this.queue.length) this.queue.push(key)
    this.pump()
  }

  private pump(): void {
    while (this.writing.size < MAX_PARALLEL) {
      const key = this.queue.find((one) => !this.writing.has(one))
      if (key === undefined) return
      this.queue = this.queue.filter((one) => one !== key)
      this.writing.add(key)
      void this.run(key)
        .catch((error) => this.logFailure(key, String(error)))
        .finally(() => {
          this.writing.delete(key)
          this.pump()
        })
    }
  }

  private async run(key: string): Promise<void> {
    const { briefs, clock, session, projectName, write, changed, log } = this.deps
    const before = session(key)
    if (!before || before.busy) return // The end of the running turn requests the brief again.
    const { updatedAt, projectId, title, todos, accountId } = before
    if (briefs.briefSource(key) === updatedAt) return
    const messages = briefs.lastMessages(key)
    if (!messages.some(({ role }) => role === 'user')) return

    const project = projectId === null ? '' : projectName(projectId)
    const answer = await write({ project, title: title ?? '', messages, todos }, { accountId })
    if (this.stopped) return
    if (!answer.ok) {
      this.logFailure(key, answer.error)
      return
    }
    const now = session(key)
    if (!now || now.busy || now.updatedAt > updatedAt) {
      log('brief.stale', key, {})
      if (now) this.schedule(key)
      return
    }
    const { done, next, needsMe } = answer
    briefs.saveBrief(key, { done, next, needsMe, at: clock.now() }, updatedAt)
    log('brief.written', key, { needsMe })
    changed(key)
  }

  private logFailure(key: string, error: string): void {
    if (!this.stopped) this.deps.log('brief.failed', key, { error: cut(error, ERROR_MAX) })
  }
}
