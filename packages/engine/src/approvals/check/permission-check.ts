import { type Approval, CHECK_TOOL_PREFIX, fields, IMAGE_CARD_PREFIX } from '@pelmoria/contract'
import type { ToolDecision } from '../../agents'
import { callerOrigin, callOrigin, personTurnNow } from '../call-origin'
import { isSameCall, type LateCall, lateCallOf } from '../late-calls'
import type { ImageEstimate } from '../own-tools'
import { commandRule } from '../shell/shell-rules'
import { followsOthers, isWatched, type TurnOrigin } from '../turn-origin'
import type { CardOptions, VaultCall } from '../vault/vault-gate'
import { isVaultGated, SECRET_REQUEST } from '../vault/vault-tools'
import type { CheckedConversation } from './checked-conversation'
import { consentQuestion, DESKTOP_TOOL } from './consent-question'
import { readsOthers } from './exposed-work'
import { showsCopied } from './guarded-files'
import { followedPaths, linksToSecret } from './linked-secrets'
import { COPIED_NOTE, EXPOSED_NOTE, REFUSALS } from './permission-texts'
import { TerminalFolders } from './terminal-folders'
import { endsLine, isWholeLine, TERMINAL_READ, TERMINAL_TYPE, typedText } from './terminal-typing'
import { ToolGates } from './tool-gates'
import { textField } from './tool-input'

const BROWSER_TOOL = 'mcp__pelmoria-browser__'
const TERMINAL_TOOL = 'mcp__pelmoria-terminal__'
/** It is priced before it is decided. */
const IMAGE_RUN = 'mcp__pelmoria-image__image_run'

/** Cards that other services wait for; they outlive the turn in which they were asked. */
const KEPT_CARDS = ['mail:reply', 'dispatch:resend', 'network:remote-work', 'pelmoria_pm_ask']
/** The same for every card whose tool begins so: proposals of checks, and paid runs that the person started. */
const KEPT_PREFIXES = [CHECK_TOOL_PREFIX, IMAGE_CARD_PREFIX]

/** Whether somebody still waits for the answer when the agents of the card's conversation are stopped. */
export const outlivesAgents = ({ tool, late }: Approval): boolean =>
  late === true || KEPT_CARDS.includes(tool) || KEPT_PREFIXES.some((prefix) => tool.startsWith(prefix))

interface ToolCall {
  tool: string
  input: unknown
  signal?: AbortSignal
  agentId?: string
  /** It comes from one of the app's own tool servers, not from the agent program. */
  helper?: true
  /** Nobody can tell exactly what it does, so no earlier consent covers it. */
  alwaysAsk?: true
}

type RunningTurn = CheckedConversation['turn']
type Answer = Pick<Approval, 'status' | 'input'> & {
  /** The consent is for this one call. */
  once?: true
}

const ALLOW: ToolDecision = { behavior: 'allow' }
const deny = (message: string): ToolDecision => ({ behavior: 'deny', message })

/** Decides about every tool call of one conversation's agents, and remembers what the person agreed to there. */
export class PermissionCheck extends ToolGates {
  /** Classes of commands, web sites and desktop applications to which the person has agreed. */
  private readonly approvedKinds = new Set<string>()
  /** The terminal's line holds typed text that no Enter has ended. */
  private terminalUnfinished = false
  /** Calls under way that would leave such text there. */
  private readonly startingLines = new Set<ToolCall>()
  private readonly terminalFolders = new TerminalFolders()
  /** The cards for whose answer agents wait, with the call behind each; null where no agent has called for it. */
  private readonly awaited = new Map<string, LateCall | null>()
  /** In this turn the person has not answered, so no further card keeps it waiting. */
  private unanswered: RunningTurn = null

  canUseTool(
    tool: string,
    input: unknown,
    signal?: AbortSignal,
    agentId?: string,
    how?: { alwaysAsk?: true },
  ): Promise<ToolDecision> {
    return this.decide({ tool, input, signal, agentId, ...how })
  }

  /** The same for a call that reached one of the app's own tool servers. */
  async decideFor(
    tool: string,
    input: unknown,
    signal?: AbortSignal,
  ): Promise<{ allow: true; input?: unknown } | { allow: false; message: string }> {
    const decision = await this.decide({ tool, input, signal, helper: true })
    if (decision.behavior === 'deny') return { allow: false, message: decision.message }
    return 'updatedInput' in decision ? { allow: true, input: decision.updatedInput } : { allow: true }
  }

  /** Asks the person about something that no agent has called for. */
  async confirm(
    tool: string,
    summary: string,
    input: object,
    signal: AbortSignal,
  ): Promise<Approval['status']> {
    const call = { tool, input, signal, from: null }
    return (await this.ask(call, this.conversation.turn, summary, { noEdit: true })).status
  }

  /** Closes the cards that wait for the person, which also answers the calls behind them. */
  closeApprovals(): void {
    const { conversation, deps } = this
    this.tellClosed(deps.approvals.closePending(conversation.key, 'interrupted', outlivesAgents))
  }

  /** Has the agents go on without an answer to their cards. False when they wait for none. */
  makeWay(): boolean {
    if (this.awaited.size === 0) return false
    this.unanswered = this.conversation.turn
    for (const id of [...this.awaited.keys()]) this.goOnWithout(id)
    return true
  }

  /** A question is passed over; every other card waits on, and its call gets a turn of its own when it is allowed. */
  private goOnWithout(id: string): void {
    const { conversation, deps } = this
    const card = deps.approvals.get(id)
    const call = this.awaited.get(id) ?? null
    const isQuestion = card?.tool === 'AskUserQuestion'
    // The others in a room see a card as long as its turn, and a secret is handed to the agent that asks for it.
    const endsWithTurn = isQuestion || conversation.kind === 'room' || card?.tool === SECRET_REQUEST
    if (call === null || endsWithTurn) {
      const closed = deps.approvals.closeOne(id, isQuestion ? 'declined' : 'interrupted')
      this.tellClosed(closed ? [closed] : [])
    } else deps.approvals.makeLate(id, call)
  }

  /** The person has written a message instead. The agent reads it only once its questions are settled. */
  passOverQuestions(): void {
    const { conversation, deps } = this
    this.unanswered = null
    const questions = deps.approvals
      .pending(conversation.key)
      .filter(({ tool }) => tool === 'AskUserQuestion')
    this.tellClosed(questions.flatMap(({ id }) => deps.approvals.closeOne(id, 'declined') ?? []))
  }

  private tellClosed(closed: Approval[]): void {
    const { conversation, deps } = this
    for (const approval of closed) {
      deps.emit({ type: 'approval.decided', approval })
      conversation.log('approval.decided', { id: approval.id, status: approval.status })
    }
    if (closed.length > 0) conversation.refreshView()
  }

  private async decide(call: ToolCall): Promise<ToolDecision> {
    const { tool, input, agentId } = call
    if (tool === TERMINAL_TYPE && !endsLine(input)) this.startingLines.add(call)
    const decision = await this.judge(call).finally(() => this.startingLines.delete(call))
    // A call that was refused has read nothing, and has typed nothing that could end the terminal's line.
    if (decision.behavior === 'deny') return decision
    if (tool === TERMINAL_TYPE) this.terminalUnfinished = !endsLine(decision.updatedInput ?? input)
    if (readsOthers(tool, this.ownCall(tool, input))) this.conversation.raiseOrigin('exposed', agentId)
    return decision
  }

  private async judge(call: ToolCall): Promise<ToolDecision> {
    // Both are read first: while others are asked, this turn may end and another one begin.
    const { turn } = this.conversation
    const { from, network } = callOrigin(this.conversation, call.agentId)
    const { vault } = this.deps
    // Again after each wait, since more may have been stored meanwhile.
    for (let reading = vault?.reading(); reading; reading = vault?.reading()) await reading
    const settled = this.limit(call) ?? (await this.guard(call, turn))
    if (settled) return settled
    const { tool } = call
    const desktop = tool.startsWith(DESKTOP_TOOL)
    const terminal = tool.startsWith(TERMINAL_TOOL)
    if (network && terminal) {
      return this.refuse(REFUSALS.networkTerminal, 'network.tool-refused', { tool })
    }
    if (network && desktop) return this.refuse(REFUSALS.networkDesktop, 'network.tool-refused', { tool })
    if (desktop && !this.deps.desktopTargets) return deny(REFUSALS.noDesktop)
    if (terminal && (await this.typesUnasked(call, from))) {
      this.conversation.log('terminal.auto', { tool })
      return ALLOW
    }
    return this.consent((await this.linksToSecret(call)) ? { ...call, alwaysAsk: true } : call, from, turn)
  }

  private linksToSecret({ tool, input }: Pick<ToolCall, 'tool' | 'input'>): Promise<boolean> {
    const { secrets } = this.deps
    return linksToSecret(followedPaths(tool, input, this.conversation.cwd, secrets), secrets)
  }

  /** What holds in every mode and needs nobody else to tell. */
  private limit({ tool, input, agentId, alwaysAsk }: ToolCall): ToolDecision | null {
    const leak = this.vaultLeak(input)
    if (leak) {
      const { name, field } = leak
      const detail = { reason: 'outbound-value', name, field, tool }
      return this.refuse(REFUSALS.secretValue(name, field), 'secret.denied', detail)
    }
    if (this.conversation.kind === 'check') {
      if (!alwaysAsk && this.checkMayUse(tool, input)) return ALLOW
      return this.refuse(REFUSALS.check, 'check.tool-refused', { tool })
    }
    const refusal = this.refuseTool(tool, input, agentId)
    if (refusal !== null) return deny(refusal)
    return this.inHandoff ? ALLOW : null
  }

  /** What the browser and the vault decide by rules of their own. */
  private async guard(call: ToolCall, turn: RunningTurn): Promise<ToolDecision | null> {
    const { conversation, deps } = this
    const { browser, vault } = deps
    const { tool, input, agentId } = call
    const caller = callerOrigin(conversation, agentId)
    const ownTurn = personTurnNow(conversation, agentId)
    const front = tool.startsWith(BROWSER_TOOL)
      ? ((await browser?.browserOrigin(conversation.key)) ?? null)
      : null
    if (browser?.browserMeetRefused(tool, input, front)) {
      return this.refuse(REFUSALS.meetingPage, 'browser.meet-refused', { tool })
    }
    if (!isVaultGated(tool)) return null
    if (!vault) return deny(REFUSALS.noVaultTool)
    const ask: VaultCall['ask'] = (...card) => this.ask({ ...call, from: caller }, turn, ...card)
    return vault.decide({ ...call, caller, ownTurn, front, conversation, ask })
  }

  /** In the person's own turn, a harmless line that the shell gets exactly as shown runs without a card. */
  private async typesUnasked(call: ToolCall, from: TurnOrigin): Promise<boolean> {
    const { tool, input, agentId, helper, alwaysAsk } = call
    const { conversation, deps } = this
    const trusted =
      !helper && !alwaysAsk && conversation.kind !== 'room' && personTurnNow(conversation, agentId)
    if (tool === TERMINAL_READ) return trusted

    const continuesLine = this.terminalUnfinished || this.startingLines.size > 0
    const command = typedText(input)
    const known = (await deps.terminalFolders?.(conversation.key)) ?? []
    const folders = this.terminalFolders.follow(command, known, conversation.cwd, deps.secrets)
    if (!trusted || continuesLine || !folders || !isWholeLine(input, deps.secrets.paths.platform))
      return false
    for (const cwd of folders) {
      const input = { command, cwd }
      if (this.classifyCall('Bash', input, from).decision === 'ask') return false
      if (await this.linksToSecret({ tool: 'Bash', input })) return false
    }
    // To a pager or an editor the same keys mean something else.
    return !(await deps.terminalHolder?.(conversation.key))
  }

  /** Lets the call run when the rules or earlier consent cover it, and asks the person otherwise. */
  private async consent(call: ToolCall, from: TurnOrigin, turn: RunningTurn): Promise<ToolDecision> {
    const { tool, input, alwaysAsk } = call
    const { key, kind, cwd } = this.conversation
    const estimate = tool === IMAGE_RUN ? await this.priced(input) : null
    const classify = (input: unknown) => this.classifyCall(tool, input, from, estimate)
    // Whoever asked for a plan first wants to see it, however much else runs unasked.
    const isPlan = tool === 'ExitPlanMode' && from === false
    if (!alwaysAsk && !isPlan && classify(input).decision === 'auto') {
      estimate?.allowed?.()
      return ALLOW
    }

    const question = await consentQuestion(key, tool, input, classify, this.deps)
    if (typeof question === 'string') return deny(question)
    const covers = question.covers(input)
    const coveredBefore = covers.length > 0 && covers.every((one) => this.approvedKinds.has(one))
    const everyTime = alwaysAsk || question.everyTime || followsOthers(from) || kind === 'room'
    if (coveredBefore && !everyTime) {
      question.allowed?.(input)
      return ALLOW
    }

    const rule = tool === 'Bash' ? commandRule(textField(input, 'command')) : null
    // What reads a key, for instance, asks each time.
    const noRule =
      rule !== null && (alwaysAsk || this.classifyCall(tool, input, from, null, [rule]).decision === 'ask')
    const asksAnyway = () => this.classifyCall(tool, input, 'unattended', estimate).decision === 'ask'
    const copiedNote = (input: unknown) =>
      showsCopied(tool, input, { cwd, secrets: this.deps.secrets }) ? COPIED_NOTE : undefined
    const target = copiedNote(input)
    const notes = [from === 'exposed' && !asksAnyway() && EXPOSED_NOTE, target]
    const summary = [question.summary, ...notes].filter(Boolean).join('\n')
    const approval = await this.ask({ ...call, from }, turn, summary, { noRule, target })
    if (tool === 'AskUserQuestion') return answerOf(approval)
    if (approval.status === 'approved') estimate?.allowed?.()
    const decision = decisionOf(approval)
    // The person may have copied a secret since they were asked.
    const holds = async () =>
      (target || !copiedNote(approval.input)) && (!question.holds || (await question.holds()))
    if (decision.behavior === 'allow' && !(await holds())) {
      const again = await this.consent({ ...call, input: approval.input }, from, turn)
      return again.behavior === 'allow' ? { ...decision, ...again } : again
    }
    if (decision.behavior === 'allow') question.allowed?.(approval.input)
    if (decision.behavior === 'allow' && !alwaysAsk && !approval.once) {
      for (const one of question.covers(approval.input)) this.approvedKinds.add(one)
    }
    return decision
  }

  private async priced(input: unknown): Promise<ImageEstimate | null> {
    const { key, cwd } = this.conversation
    try {
      return (await this.deps.toolEstimate?.(key, cwd, input)) ?? null
    } catch {
      return null // without a price the run asks
    }
  }

  /** Puts a card to the person and waits until it is settled. */
  private async ask(
    { tool, input, signal, from }: ToolCall & { from: TurnOrigin | null },
    turn: RunningTurn,
    summary: string,
    { created, target, ...options }: CardOptions = {},
  ): Promise<Answer> {
    // The agent may have been stopped while others were asked; then nobody would close the card.
    if (signal?.aborted || turn?.interrupted) return { status: 'interrupted', input }
    const { conversation, deps } = this
    const late = from === null ? null : { origin: from, cwd: conversation.cwd, target }
    const known = late && this.lateAnswer({ tool, input, summary }, turn, late)
    if (known) return known
    const approval = deps.approvals.create(conversation.key, tool, summary, input, {
      // The price on the card holds for that very run.
      ...((conversation.lacks('editApproval') || tool === IMAGE_RUN) && { noEdit: true }),
      ...options,
    })
    created?.(approval.id)
    const withdraw = () => {
      // The agent gave up this one call; it, or another sub-agent, may still wait for others.
      const closed = deps.approvals.closeOne(approval.id, 'interrupted')
      if (closed) this.tellClosed([closed])
    }
    signal?.addEventListener('abort', withdraw, { once: true })
    deps.emit({ type: 'approval.requested', approval })
    conversation.log('approval.requested', { id: approval.id, tool })
    conversation.refreshView()
    this.awaited.set(approval.id, late)
    const answer = deps.approvals.waitFor(approval.id)
    if (turn && turn === this.unanswered) this.goOnWithout(approval.id)
    const settled = await answer
    this.awaited.delete(approval.id)
    signal?.removeEventListener('abort', withdraw)
    conversation.refreshView()
    return settled
  }

  /** What the person has said to the same question, or not yet, after the agent had gone on without the answer. */
  private lateAnswer(
    question: Pick<Approval, 'tool' | 'input' | 'summary'>,
    turn: RunningTurn,
    { origin, cwd, target }: LateCall,
  ): Answer | null {
    const { conversation, deps } = this
    const { approvals } = deps
    const id = lateCallOf(turn?.tag) ?? ''
    const before = approvals.late.get(id)
    const allowed = before?.cwd === cwd && before.target === target ? approvals.get(id) : null
    if (allowed && allowed.status !== 'pending' && isSameCall(allowed, question)) {
      approvals.late.use(id)
      return { status: 'approved', input: question.input, once: true }
    }
    const open = approvals.pending(conversation.key).find((card) => card.late && isSameCall(card, question))
    if (!open) return null
    if (!isWatched(origin)) return { status: 'pending', input: question.input }
    // The person is here, so a new card takes its place, whose answer the agent waits for.
    const closed = approvals.closeOne(open.id, 'interrupted')
    this.tellClosed(closed ? [closed] : [])
    return null
  }

  private refuse(message: string, kind: string, detail: object): ToolDecision {
    this.conversation.log(kind, detail)
    return deny(message)
  }
}

const decisionOf = ({ status, input }: Answer): ToolDecision => {
  switch (status) {
    case 'approved':
      return ALLOW
    case 'edited':
      return { behavior: 'allow', updatedInput: input }
    case 'declined':
      return deny(REFUSALS.declined)
    case 'pending':
      return deny(REFUSALS.unanswered)
    default:
      return deny(REFUSALS.stopped)
  }
}

/** A question is answered by the choices that the person put into its card. */
const answerOf = ({ status, input }: Answer): ToolDecision => {
  const { answers } = fields(input)
  if (status === 'edited' && typeof answers === 'object' && answers !== null) {
    return { behavior: 'allow', updatedInput: input }
  }
  return deny(status === 'interrupted' ? REFUSALS.stopped : REFUSALS.questionSkipped)
}
