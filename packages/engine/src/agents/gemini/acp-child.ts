import { fields } from '@pelmoria/contract'
import { bounded, type Timer } from '../../core'
import type { Start } from '../../process'
import type { AgentChildOptions, AgentEvent, AgentHandle, ImageInput } from '../agent'
import { ApprovalCards } from '../approval-cards'
import { Channel } from '../channel'
import { withInertCommand } from '../inert-text'
import type { GeminiLaunch } from '../providers/gemini-launch'
import { METHOD_NOT_FOUND, ProgramGone, RpcError, type RpcProgram, startProgram } from '../rpc'
import type { Environment } from '../search-path'
import { shownAs } from '../shown-as'
import type { StartFailure } from '../start-failure'
import { type TurnEnd, Turns } from '../turns'
import { AcpTurn } from './acp-turn'
import { storedSessionId } from './agy-session'
import { policyArgs } from './asking-policy'
import { type AcpEvents, acpEvents } from './events'
import { isKeyFailure } from './failure-text'
import { ModelChoice } from './model-choice'
import { type AcpSession, openSession, type SessionStart } from './open-session'
import { acpPermission } from './permission-plan'
import { acpArgs } from './program'
import { skillsNote } from './skills-note'
import { clearingStaleLock } from './stale-lock'
import { startFailure } from './start-failure'
import { ACP_COPY } from './texts'
import { UnaskedWatch } from './unasked-watch'

const CANCELLED = { outcome: { outcome: 'cancelled' } }
const selected = (optionId: string) => ({ outcome: { outcome: 'selected', optionId } })

/** The program tells its agent the date only at its start, so a new day needs this note. */
const dayNote = (day: string): string =>
  `[Note from the pelmoria app, not from the user: today is now ${day}.]\n\n`

const PROGRAM_ENDED: StartFailure = { text: ACP_COPY.startFailed(ACP_COPY.ended) }
const STOPPED: TurnEnd = { text: '', idle: true }

/**
 * Time limit for a request. The first answer takes five seconds of processor time, and several programs may start at
 * once.
 */
const STEP_MS = 30_000
/** How long the agent may take to stop before it is ended. */
const STOP_GRACE_MS = 3000

export interface AcpChildDeps extends Pick<SessionStart, 'gate' | 'keyFromVault' | 'clock' | 'fresh'> {
  launch: GeminiLaunch
  /** The complete environment of the program. */
  env: Environment
  /** Time limit for each request that the program can answer at once; 30 seconds by default. */
  stepMs?: number
  /** The path of the policy that makes the `gemini` program ask for approval where our rules need it. */
  policy?: string
  /** Returns the paths of the attached files that a message names. */
  attachedIn?: (text: string) => string[]
  start?: Start
}

export type AcpChildOptions = Pick<
  AgentChildOptions,
  | 'cwd'
  | 'resume'
  | 'gateway'
  | 'skills'
  | 'model'
  | 'modelOffered'
  | 'canUseTool'
  | 'runsUnasked'
  | 'unaskedTurn'
>

/** Starts a conversation's Gemini agent. */
export const startAcpChild = (options: AcpChildOptions, deps: AcpChildDeps): AgentHandle =>
  new AcpChild(options, deps)

class AcpChild implements AgentHandle {
  readonly events = new Channel<AgentEvent>()
  readonly exited: Promise<{ code: number | null }>

  private readonly agent: RpcProgram
  private readonly stepMs: number
  private readonly opening = new AbortController()
  private readonly opened: Promise<void>
  private session: AcpSession | undefined
  /** Why no further turn can run; undefined while the agent works. */
  private failure: StartFailure | undefined

  private readonly turns: Turns<AcpTurn>
  /** Ends the agent if a turn does not stop in time. */
  private stopTimer: Timer | undefined

  private readonly models: ModelChoice
  private readonly cards: ApprovalCards
  private readonly watch: UnaskedWatch
  private readonly reports: AcpEvents
  private lastReportAt = 0
  /** Tells the agent about its skills. Put before each message until one has been answered. */
  private pendingSkillsNote = ''
  /** The date that the agent was last told. */
  private day = ''

  constructor(
    private readonly options: AcpChildOptions,
    private readonly deps: AcpChildDeps,
  ) {
    const { cwd, canUseTool } = options
    const { launch, env, policy, start, stepMs = STEP_MS } = deps
    const args = [...launch.args, ...acpArgs(launch.kind, this.gatewayNames)]
    if (policy) args.push(...policyArgs(policy, env, cwd))
    this.agent = startProgram({ ...launch, args }, { cwd, env }, start)
    this.agent.onNotification((method, params) => {
      if (method === 'session/update') this.onReport(params)
    })
    this.agent.onRequest((method, params, id) => this.onRequest(method, params, id))
    this.stepMs = stepMs
    this.models = new ModelChoice(launch.kind, options, (method, params) =>
      bounded(this.agent.request(method, { sessionId: this.session?.id, ...params }), { ms: stepMs }),
    )
    this.cards = new ApprovalCards(canUseTool, () => this.showNote(ACP_COPY.edited))
    this.watch = new UnaskedWatch(launch.kind, env, options)
    this.reports = acpEvents()
    this.opened = this.open()
    this.turns = new Turns({
      events: this.events,
      ready: this.opened,
      begin: (turn) => void this.runTurn(turn),
      onEnd: () => {
        this.clearStopTimer()
        this.cards.closeAll()
      },
    })
    this.exited = this.agent.closed.then(async ({ code }) => {
      await this.opened
      this.end()
      await this.turns.answered // first tell the senders of open messages why there is no answer
      this.events.end()
      return { code }
    })
  }

  send(text: string, images?: ImageInput[], _lastingId?: string, verbatim = false): string {
    return this.turns.add(new AcpTurn(verbatim ? withInertCommand(text) : text, images))
  }

  private get turn(): AcpTurn | undefined {
    return this.turns.current
  }

  async interrupt(): Promise<void> {
    if (this.failure || this.turns.unanswered === 0) return
    this.stopTimer ??= this.deps.clock.setTimeout(() => {
      this.fail(ACP_COPY.stopped, { text: ACP_COPY.stopped })
    }, STOP_GRACE_MS)
    if (!this.session) this.opening.abort()
    if (!this.turn?.isSent) return // the agent has not received the message, and will not
    this.cards.closeAll()
    this.agent.notify('session/cancel', { sessionId: this.session?.id })
  }

  setModel(model: string | null): void {
    this.models.wanted = model
  }

  async close(): Promise<void> {
    this.opening.abort()
    this.end()
    await this.exited
  }

  private async open(): Promise<void> {
    const { options, deps, agent, stepMs } = this
    const { kind } = deps.launch
    const start: SessionStart = {
      ...options,
      ...deps,
      kind,
      agent,
      stepMs,
      lastReportAt: () => this.lastReportAt,
      showNote: (text) => this.showNote(text),
      signal: this.opening.signal,
    }
    try {
      const [session, skills] = await Promise.all([
        clearingStaleLock(deps.env, openSession(start)),
        kind === 'gemini' && !options.resume ? options.skills?.() : undefined,
      ])
      this.session = session
      this.pendingSkillsNote = skillsNote(skills)
      this.day = this.today()
      this.models.readSession(this.session.opened)
      this.events.push({ kind: 'init', providerSessionId: storedSessionId(kind, this.session.id) })
    } catch (error) {
      this.end(startFailure(error, start))
    }
  }

  private async runTurn(turn: AcpTurn): Promise<void> {
    const { session, failure } = this
    if (failure || !session) return turn.end(failure ?? PROGRAM_ENDED)
    // The person has stopped the agent in the meantime.
    if (this.stopTimer) return turn.end(STOPPED)
    // `agy` may change files or run commands without asking, so it gets only turns that need no approval.
    if (this.deps.launch.kind === 'agy' && !this.options.unaskedTurn()) {
      return turn.end({ text: ACP_COPY.agyGated, idle: true })
    }
    try {
      const note = await this.models.apply()
      if (this.failure) return turn.end({ text: '' })
      if (this.stopTimer) return turn.end(STOPPED)
      if (note) this.showNote(note)
    } catch (error) {
      return this.fail((error as Error).message)
    }
    if (turn.images.length > 0 && !session.takesImages) this.showNote(ACP_COPY.noImage)
    turn.isSent = true
    this.events.push({ kind: 'running' })
    const attached = this.deps.launch.kind === 'gemini' ? this.deps.attachedIn?.(turn.text) : []
    const prompt = turn.prompt(session.takesImages, attached, turn.isCommand ? '' : this.notesForAgent())
    await this.agent.request('session/prompt', { sessionId: session.id, prompt }).then(
      (answer) => this.finishTurn(turn, answer),
      (error) => (error instanceof ProgramGone ? turn.end(null) : this.finishTurn(turn, { error })),
    )
  }

  /** The notes for the agent that precede the next message. */
  private notesForAgent(): string {
    const day = this.today()
    const changed = day !== this.day
    this.day = day
    return this.pendingSkillsNote + (changed ? dayNote(day) : '')
  }

  private today(): string {
    return new Date(this.deps.clock.now()).toDateString()
  }

  private finishTurn(turn: AcpTurn, answer: unknown): void {
    if (this.turn !== turn) return
    for (const event of this.reports.endTurn(answer, turn.isPlain)) {
      if (event.kind !== 'result') this.events.push(event)
      // A running program keeps the key with which it was started. So end it, and the next message starts one with the
      // new key.
      else if (!event.ok && isKeyFailure(event.text)) this.fail(event.text, { text: event.text })
      else {
        if (event.ok && !turn.isCommand) this.pendingSkillsNote = ''
        turn.end({ ...event, idle: true })
      }
    }
  }

  /** Handles a "session/update" notification. */
  private onReport(params: unknown): void {
    this.lastReportAt = this.deps.clock.now()
    const { sessionId, update } = fields(params)
    const { session, turn, watch } = this
    if (this.failure || !session || sessionId !== session.id) return
    if (!turn?.isSent) {
      if (!watch.actsOutsideTurn(fields(update))) return
      this.showNote(ACP_COPY.outOfTurn)
      this.end()
      return
    }
    const verdict = watch.judge(fields(update), session.id)
    if (verdict === 'replay') return
    if (verdict === 'unapproved') {
      this.agent.notify('session/cancel', { sessionId })
      this.fail(ACP_COPY.unasked)
      return
    }
    const { gateway } = this.options
    for (const event of this.reports.onUpdate(params)) {
      this.events.push(shownAs(event, gateway?.servers ?? []))
    }
  }

  private async onRequest(method: string, params: unknown, requestId: unknown): Promise<object> {
    if (method !== 'session/request_permission') {
      throw new RpcError(METHOD_NOT_FOUND, `pelmoria does not handle ${method}`)
    }
    const { sessionId, toolCall } = fields(params)
    this.watch.markAsked(fields(toolCall).toolCallId)
    const { turn } = this
    const isTurnActive = () => turn?.isSent && this.turn === turn && !this.failure && !this.stopTimer
    if (!isTurnActive() || sessionId !== this.session?.id) return CANCELLED

    const plan = acpPermission(params, this.gatewayNames, this.watch.folder)
    if (plan.allowId && turn?.asksForAttached(fields(toolCall))) return selected(plan.allowId)
    if (plan.kind === 'allow-gateway') return selected(plan.allowId)
    const allowed = await this.cards.allowed(requestId, [plan])
    if (!isTurnActive()) return CANCELLED
    if (allowed && plan.allowId) return selected(plan.allowId)
    return plan.rejectId ? selected(plan.rejectId) : CANCELLED
  }

  private get gatewayNames(): string[] {
    return this.options.gateway?.servers.map(({ name }) => name) ?? []
  }

  private showNote(text: string): void {
    this.events.push({ kind: 'activity', text })
  }

  private clearStopTimer(): void {
    if (this.stopTimer) this.deps.clock.clearTimeout(this.stopTimer)
    this.stopTimer = undefined
  }

  /** Ends the running turn with `text`, and then the agent. Later messages are answered with `later`. */
  private fail(text: string, later?: StartFailure): void {
    this.turn?.end({ text })
    this.end(later)
  }

  /** Ends the agent. Later messages are answered with `later`. */
  private end(later = PROGRAM_ENDED): void {
    this.failure ??= later
    this.clearStopTimer()
    this.cards.closeAll()
    this.agent.end()
  }
}
