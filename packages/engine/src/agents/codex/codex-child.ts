import { type Fields, fields, text } from '@pelmoria/contract'
import { bounded, TimedOut } from '../../core'
import type { Start } from '../../process'
import type { AgentChildOptions, AgentEvent, AgentHandle, AgentResult, ImageInput } from '../agent'
import { ApprovalCards } from '../approval-cards'
import { Channel } from '../channel'
import { secondsToMs } from '../epoch-seconds'
import type { FolderGate } from '../gates'
import type { Launch } from '../launch'
import { METHOD_NOT_FOUND, ProgramGone, RpcError, type RpcProgram, startProgram } from '../rpc'
import type { Environment } from '../search-path'
import { shownAs } from '../shown-as'
import type { StartFailure } from '../start-failure'
import { Turns } from '../turns'
import { DECLINED, decisionAnswer } from './approval-answers'
import { codexApproval } from './codex-approval'
import { type CodexEvents, codexEvents } from './codex-events'
import { CodexTurn } from './codex-turn'
import { isRefused, isSignedOut } from './failure-text'
import { FileChangeWatch } from './file-change-watch'
import {
  GATEWAY_TOOL_TIMEOUT_SEC,
  MCP_TOKEN_ENV,
  type OpenThread,
  openThread,
  startFailure,
} from './open-thread'
import { RunningCommands } from './running-commands'
import { CODEX_COPY } from './texts'

/** If a turn with a hanging file change does not stop within this time, Codex is ended. */
const STALL_KILL_MS = 5000
/** How long a requested stop may wait for Codex to begin the turn. Then Codex is ended. */
const STOP_GRACE_MS = 3000
const STEP_MS = 10_000
const RATE_READ_MS = 3000
const LIMIT_INFO: readonly unknown[] = ['usageLimitExceeded', 'rateLimitExceeded']
/** Types of items that a turn can have before the model has said or done anything. */
const BEFORE_WORK: readonly unknown[] = ['userMessage', 'contextCompaction']
const FILE_CHANGE_ASKS: readonly string[] = ['item/fileChange/requestApproval', 'applyPatchApproval']

export interface CodexChildDeps {
  launch: Launch
  env: Environment
  /** Returns the reason why Codex must not work in this folder, or null. */
  gate?: FolderGate
  /** Time limit for each request that Codex can answer at once; 10 seconds by default. */
  stepMs?: number
  start?: Start
}

const SETTINGS = [
  // A shell snapshot contains the whole environment with the token of the tool servers, and every user of the PC can
  // read it.
  'features.shell_snapshot=false',
  // Otherwise the agent's commands would inherit the token, and any of them could print it.
  `shell_environment_policy.set.${MCP_TOKEN_ENV}=""`,
  // With a terminal that stays open, the agent could type any command into it without asking the person.
  'features.unified_exec_tty=false',
  // With goals, Codex would start turns by itself that the conversation does not know of.
  'features.goals=false',
  // Without their descriptions the agent would not know when to use our skills.
  'features.omit_skill_descriptions=false',
  // Otherwise, after 30 seconds of a tool call, Codex asks the model every few seconds whether to keep waiting. A call
  // may wait much longer for the person's consent.
  `features.code_mode.default_exec_yield_time_ms=${GATEWAY_TOOL_TIMEOUT_SEC * 1000}`,
].flatMap((setting) => ['-c', setting])

const PROGRAM_ENDED = CODEX_COPY.startFailed(CODEX_COPY.ended)

type CodexChildOptions = Pick<AgentChildOptions, 'cwd' | 'resume' | 'gateway' | 'skills' | 'canUseTool'>

export const startCodexChild = (options: CodexChildOptions, deps: CodexChildDeps): AgentHandle =>
  new CodexChild(options, deps)

class CodexChild implements AgentHandle {
  readonly events = new Channel<AgentEvent>()
  readonly exited: Promise<{ code: number | null }>

  private readonly codex: RpcProgram
  private readonly stepMs: number
  private readonly opening = new AbortController()
  private readonly opened: Promise<void>
  private thread: (OpenThread & { events: CodexEvents }) | undefined
  /** Why no further turn can run; undefined while Codex works. */
  private failure: StartFailure | undefined

  private readonly turns: Turns<CodexTurn>
  /** Ids of the running turns by thread. Each sub-agent has a thread of its own. */
  private readonly runningTurns = new Map<unknown, unknown>()
  private readonly commands: RunningCommands
  /** Ids of what keeps running after the turn: commands, such as a web server, and threads of sub-agents. */
  private leftRunning: string[] = []
  /** Ends Codex if a turn does not stop in time. */
  private deadline: NodeJS.Timeout | undefined

  private readonly cards: ApprovalCards
  /** For the cards of sub-agents, which may outlive the turn. `cards` is closed with the turn. */
  private readonly subagentCards: ApprovalCards
  private readonly changes = new FileChangeWatch(() => this.onStall())

  constructor(
    private readonly options: CodexChildOptions,
    deps: CodexChildDeps,
  ) {
    const { cwd, gateway, canUseTool } = options
    const { launch, gate, start, stepMs = STEP_MS } = deps
    const env = { ...deps.env, ...(gateway && { [MCP_TOKEN_ENV]: gateway.token }) }
    const onEdited = () => this.showNote(CODEX_COPY.edited)
    this.cards = new ApprovalCards(canUseTool, onEdited)
    this.subagentCards = new ApprovalCards(canUseTool, onEdited)
    const args = [...launch.args, 'app-server', ...SETTINGS]
    this.codex = startProgram({ ...launch, args }, { cwd, env }, start)
    this.commands = new RunningCommands(this.codex)
    this.codex.onNotification((method, params) => this.onNotification(method, params))
    this.codex.onRequest((method, params, id) => this.onRequest(method, params, id))
    this.stepMs = stepMs
    const { signal } = this.opening
    this.opened = openThread(this.codex, options, { gate, stepMs, signal }).then(
      ({ id, read }) => {
        this.thread = { id, read, events: codexEvents(id) }
        this.events.push({ kind: 'init', providerSessionId: id })
      },
      (error) => {
        this.failure = startFailure(error, this.codex)
        this.end()
      },
    )
    this.turns = new Turns({
      events: this.events,
      ready: this.opened,
      begin: (turn) => void this.begin(turn),
      onEnd: () => this.clearDeadline(),
    })
    this.exited = this.codex.closed.then(async ({ code }) => {
      await this.opened
      this.end()
      this.turn?.end(null)
      await this.turns.answered // first tell the senders of open messages why there is no answer
      this.events.end()
      return { code }
    })
  }

  send(text: string, images?: ImageInput[], lastingId?: string): string {
    return this.turns.add(new CodexTurn(text, images, lastingId))
  }

  async interrupt(): Promise<void> {
    if (this.turn?.id) return this.stopTurn()
    if (this.failure || this.turns.unanswered === 0) return
    this.opening.abort()
    // `begin` stops the turn as soon as Codex has accepted it. If that takes too long, end Codex.
    this.deadline ??= setTimeout(() => {
      this.fail(CODEX_COPY.stopped, CODEX_COPY.stopped)
    }, STOP_GRACE_MS)
  }

  async close(): Promise<void> {
    this.opening.abort()
    await this.commands.endAll()
    this.end()
    await this.exited
  }

  private get turn(): CodexTurn | undefined {
    return this.turns.current
  }

  private async begin(turn: CodexTurn): Promise<void> {
    if (this.failure) return turn.end(this.failure)
    const { messageId, input } = turn
    // Codex received this message before the engine was restarted.
    if (this.thread?.read.delete(messageId)) {
      this.events.push({ kind: 'read-before', id: messageId })
      return turn.end(null)
    }
    try {
      const params = { threadId: this.thread?.id, clientUserMessageId: messageId, input }
      const request = this.codex.request('turn/start', params)
      const answer = fields(await bounded(request, { ms: this.stepMs }))
      turn.id = text(fields(answer.turn).id)
      this.runningTurns.set(this.thread?.id, turn.id)
    } catch (error) {
      if (error instanceof TimedOut) this.fail(CODEX_COPY.turnNoAnswer)
      else if (error instanceof ProgramGone) turn.end({ text: PROGRAM_ENDED })
      else turn.end({ text: (error as Error).message, idle: true })
      return
    }
    // If the person stopped the turn before Codex had accepted it, `interrupt` has only set a deadline. Stop the turn
    // now.
    if (!this.deadline) return
    this.clearDeadline()
    await this.stopTurn()
  }

  /** Stops the turn together with its sub-agents and commands, which Codex would leave running. */
  private async stopTurn(): Promise<void> {
    const stop = async (threadId: unknown, turnId: unknown) => {
      // The interrupt kills commands that Codex does not list yet, and a killed git would leave a lock file.
      if (this.commands.ids().length > 0) await this.commands.waitUntilListed(threadId)
      await this.codex.request('turn/interrupt', { threadId, turnId })
      // Leave alone what the main agent's earlier turns left running, such as a web server.
      await this.commands.end(threadId, this.isMainThread(threadId) ? this.leftRunning : [])
    }
    // Ignore failures: a turn that has just ended cannot be stopped.
    await Promise.allSettled([...this.runningTurns].map(([threadId, turnId]) => stop(threadId, turnId)))
  }

  /** Updates the list of what keeps running, after a turn of the main agent or of a sub-agent. */
  private onTurnCompleted(threadId: unknown, status: unknown): void {
    this.runningTurns.delete(threadId)
    if (!this.isMainThread(threadId)) {
      const left = this.commands.ids((thread) => thread === threadId)
      this.replaceLeftRunning(String(threadId), left)
      return
    }
    // When the person stops a turn, its commands and sub-agents are about to end, so do not report them as running.
    // They go on if we stopped the turn only to ask the person what Codex wants to know.
    if (status === 'interrupted' && !this.turn?.question) return
    // Leave out the commands of working sub-agents: the sub-agent itself is in the list.
    const left = this.commands.ids((thread) => !this.runningTurns.has(thread))
    this.reportLeftRunning([...left, ...[...this.runningTurns.keys()].map(String)])
  }

  private onNotification(method: string, params: unknown): void {
    const { item: changed, requestId, threadId, turn } = fields(params)
    if (method === 'serverRequest/resolved') this.cardsOf(threadId).close(requestId)
    if (method === 'turn/started') this.runningTurns.set(threadId, fields(turn).id)
    if (method === 'turn/completed') this.onTurnCompleted(threadId, fields(turn).status)
    const item = fields(changed)
    if (item.type === 'commandExecution') this.trackCommand(method, String(item.id), threadId)
    if (method === 'item/started' && this.isMainThread(threadId)) {
      if (this.turn && !BEFORE_WORK.includes(item.type)) this.turn.accepted = true
      if (item.type === 'sleep') this.onSleep()
    }
    if (method === 'item/completed' && item.type === 'fileChange') {
      if (this.changes.endedUnasked(item) && this.turn) {
        void this.stopTurn()
        this.fail(CODEX_COPY.unasked)
        return
      }
    }
    for (const event of this.thread?.events.onNotification(method, params) ?? []) {
      if (event.kind === 'result') this.onResult(event, fields(fields(turn).error))
      else this.showEvent(event)
    }
  }

  /**
   * Codex sleeps until the person answers its question, but it reads new messages only after the turn. So stop the
   * turn, and use the question as the turn's answer.
   */
  private onSleep(): void {
    const question = this.thread?.events.question()
    if (!this.turn || !question) return
    this.turn.question = question
    const running = { threadId: this.thread?.id, turnId: this.turn.id }
    void this.codex.request('turn/interrupt', running).catch(() => {}) // fails if the turn has already continued
  }

  private trackCommand(method: string, id: string, threadId: unknown): void {
    if (method === 'item/started') this.commands.add(id, threadId)
    if (method !== 'item/completed') return
    this.commands.delete(id)
    this.replaceLeftRunning(id, [])
  }

  /** Replaces an ended command or sub-agent in the list with what it has left running. */
  private replaceLeftRunning(ended: string, left: string[]): void {
    this.reportLeftRunning(this.leftRunning.flatMap((id) => (id === ended ? left : [id])))
  }

  /**
   * Reports the commands and sub-agents that keep running, so that the child is kept alive. Codex sends no event when
   * the last of them has ended, so "idle" is added here.
   */
  private reportLeftRunning(ids: string[]): void {
    if (ids.join() === this.leftRunning.join()) return
    this.leftRunning = ids
    this.events.push({ kind: 'background', ids })
    if (ids.length === 0 && this.turns.unanswered === 0) this.events.push({ kind: 'idle' })
  }

  private cardsOf(threadId: unknown): ApprovalCards {
    return this.isMainThread(threadId) ? this.cards : this.subagentCards
  }

  /** Whether the thread belongs to the main agent and not to a sub-agent. A missing id counts as the main agent's. */
  private isMainThread(threadId: unknown): boolean {
    return (text(threadId) ?? this.thread?.id) === this.thread?.id
  }

  private showEvent(event: AgentEvent): void {
    this.events.push(shownAs(event, this.options.gateway?.servers ?? []))
  }

  private showNote(text: string): void {
    this.events.push({ kind: 'activity', text })
  }

  private onResult(result: AgentResult, { codexErrorInfo: errorInfo, message }: Fields): void {
    this.changes.stop()
    this.cards.closeAll()
    if (this.turn?.stalled) this.turn.end({ text: CODEX_COPY.stalled, idle: true })
    // We stopped the turn, since Codex waits for an answer to this question.
    else if (!result.ok && this.turn?.question)
      this.turn.end({ ok: true, text: this.turn.question, idle: true })
    // Only a new Codex process reads the login again, so end this one.
    else if (!result.ok && isSignedOut(errorInfo)) this.fail(result.text, result.text)
    else if (this.turn?.id && (isRefused(errorInfo, message) || this.isTooLong(this.turn, errorInfo)))
      this.turn.end(this.removeTurn(this.turn.id).then((refused) => ({ ...result, ...refused, idle: true })))
    else if (result.ok || !LIMIT_INFO.includes(errorInfo)) this.turn?.end({ ...result, idle: true })
    else this.turn?.end(this.resetTime().then((resetsAt) => ({ ...result, resetsAt, idle: true })))
  }

  /** Whether the message itself is too long. Codex shortens the conversation before it, but not the message. */
  private isTooLong(turn: CodexTurn, errorInfo: unknown): boolean {
    return errorInfo === 'contextWindowExceeded' && turn.isLong && !turn.accepted
  }

  /**
   * Removes the turn from Codex's record. Otherwise Codex would send the refused message, for example one with a
   * damaged picture, again with every later message.
   */
  private async removeTurn(beforeTurnId: string): Promise<{ refused?: true }> {
    const request = this.codex.request('thread/revert', { threadId: this.thread?.id, beforeTurnId })
    return bounded(request, { ms: this.stepMs }).then(
      () => ({ refused: true }),
      () => ({}), // an older Codex does not support this
    )
  }

  /** The time when the usage limit is reset, or null. */
  private async resetTime(): Promise<number | null> {
    const request = this.codex.request('account/rateLimits/read')
    const answer = await bounded(request, { ms: RATE_READ_MS }).catch(() => null) // not every kind of login reports it
    return secondsToMs(fields(fields(fields(answer).rateLimits).primary).resetsAt)
  }

  private async onRequest(method: string, params: unknown, requestId: unknown): Promise<object> {
    const { itemId, callId, threadId } = fields(params)
    const changesFiles = FILE_CHANGE_ASKS.includes(method)
    if (changesFiles) this.changes.markAsked(itemId ?? callId)
    const plan = codexApproval(
      method,
      params,
      (id) => this.thread?.events.fileChangePaths(id),
      this.options.cwd,
    )
    switch (plan.kind) {
      case 'error':
        throw new RpcError(METHOD_NOT_FOUND, `pelmoria does not handle ${method}`)
      case 'decline':
        this.showNote(plan.note)
        return DECLINED[method] ?? {}
      case 'ask': {
        const isCommand = this.commands.delete(String(itemId)) // a command counts as running only once it is allowed
        const allowed = !this.failure && (await this.cardsOf(threadId).allowed(requestId, plan.calls))
        if (allowed && isCommand) this.commands.add(String(itemId), threadId)
        if (allowed && changesFiles && itemId) this.changes.startStallTimer(itemId)
        return decisionAnswer(method, allowed)
      }
    }
  }

  private onStall(): void {
    if (!this.turn || this.turn.stalled) return
    this.turn.stalled = true
    void this.stopTurn()
    this.deadline ??= setTimeout(() => this.fail(CODEX_COPY.stalled), STALL_KILL_MS)
  }

  private clearDeadline(): void {
    clearTimeout(this.deadline)
    this.deadline = undefined
  }

  /** Ends the running turn with `text`, and then Codex. Later messages are answered with `later`. */
  private fail(text: string, later?: string): void {
    this.turn?.end({ text })
    this.end(later)
  }

  /** Ends Codex. Later messages are answered with this text. */
  private end(text = PROGRAM_ENDED): void {
    this.failure ??= { text }
    this.clearDeadline()
    this.changes.stop()
    this.cards.closeAll()
    this.subagentCards.closeAll()
    this.codex.end()
  }
}
