import {
  type Approval,
  CHECK_TOOL_PREFIX,
  COPIED_DATA_TOOL,
  fields,
  IMAGE_CARD_PREFIX,
} from '@pelmoria/contract'
import type { ToolDecision } from '../../agents'
import { callerOrigin, callOrigin, personTurnNow } from '../call-origin'
import { isSameCall, type LateCall, lateCallApprovalId } from '../late-calls'
import type { ImageEstimate } from '../own-tools'
import { commandRule } from '../shell/shell-rules'
import { followsOthers, isWatched, PERSON, type TurnOrigin } from '../turn-origin'
import type { CardOptions, VaultCall } from '../vault/vault-gate'
import { isVaultGated, SECRET_REQUEST } from '../vault/vault-tools'
import type { CheckedConversation } from './checked-conversation'
import { consentQuestion, DESKTOP_TOOL } from './consent-question'
import { readsOthers, takesStrangersCode } from './exposed-work'
import { printsCopiedSecret } from './guarded-files'
import { followedPaths, linksToSecret } from './linked-secrets'
import { COPIED_NOTE, DOCUMENT_NOTE, EXPOSED_NOTE, REFUSALS, STRANGERS_CODE_NOTE } from './permission-texts'
import { ShellPaths } from './shell-paths'
import { TerminalFolders } from './terminal-folders'
import { endsLine, isWholeLine, TERMINAL_READ, TERMINAL_TYPE, typedText } from './terminal-typing'
import { ToolGates } from './tool-gates'
import { textField } from './tool-input'

const BROWSER_TOOL = 'mcp__pelmoria-browser__'
const TERMINAL_TOOL = 'mcp__pelmoria-terminal__'
/** This tool's price is estimated before the decision. */
const IMAGE_RUN = 'mcp__pelmoria-image__image_run'

/** Cards that other services wait for. They stay open after the turn in which they were asked. */
const KEPT_CARDS = [
  'mail:reply',
  'dispatch:resend',
  'network:remote-work',
  'pelmoria_pm_ask',
  COPIED_DATA_TOOL,
]
/**
 * Prefixes of further tools whose cards stay open after the turn: proposals of checks, and paid runs started by the
 * person.
 */
const KEPT_PREFIXES = [CHECK_TOOL_PREFIX, IMAGE_CARD_PREFIX]

/** Whether somebody still waits for the answer after the conversation's agents have stopped. */
export const outlivesAgents = ({ tool, late }: Approval): boolean =>
  late === true || KEPT_CARDS.includes(tool) || KEPT_PREFIXES.some((prefix) => tool.startsWith(prefix))

interface ToolCall {
  tool: string
  input: unknown
  signal?: AbortSignal
  agentId?: string
  /** The call comes from one of our own tool servers, not from the agent program. */
  helper?: true
  /**
   * The call always needs a card of its own, whatever the mode, the rules or earlier consent allow: it is unclear what
   * it does, or it may read a secret through a link.
   */
  alwaysAsk?: true
  /** Whether it is known that a commit by this call runs no hook. */
  hookless?: boolean
}

type RunningTurn = CheckedConversation['turn']
type Answer = Pick<Approval, 'status' | 'input'> & {
  /** The consent holds for this call only. */
  once?: true
}

const ALLOW: ToolDecision = { behavior: 'allow' }
const deny = (message: string): ToolDecision => ({ behavior: 'deny', message })

/** Decides about every tool call of one conversation's agents, and remembers the person's consent there. */
export class PermissionCheck extends ToolGates {
  /** Command classes, web sites and desktop applications that the person has allowed. */
  private readonly approvedKinds = new Set<string>()
  /** Whether the terminal holds typed text without a final Enter. */
  private terminalUnfinished = false
  /** Calls that are still being decided and type text into the terminal without an Enter. */
  private readonly startingLines = new Set<ToolCall>()
  private readonly terminalFolders = new TerminalFolders()
  /** The tool call behind each open card whose answer an agent awaits. Null if the card is not for a tool call. */
  private readonly awaited = new Map<string, LateCall | null>()
  /** The turn in which the person left cards unanswered. Its agents do not wait for further cards. */
  private unansweredTurn: RunningTurn = null

  canUseTool(
    tool: string,
    input: unknown,
    signal?: AbortSignal,
    agentId?: string,
    how?: { alwaysAsk?: true },
  ): Promise<ToolDecision> {
    return this.decide({ tool, input, signal, agentId, ...how })
  }

  /** Like `canUseTool`, for a call that reached one of our own tool servers. */
  async decideFor(
    tool: string,
    input: unknown,
    signal?: AbortSignal,
  ): Promise<{ allow: true; input?: unknown } | { allow: false; message: string }> {
    const decision = await this.decide({ tool, input, signal, helper: true })
    if (decision.behavior === 'deny') return { allow: false, message: decision.message }
    return 'updatedInput' in decision ? { allow: true, input: decision.updatedInput } : { allow: true }
  }

  /** Asks the person about something that is not a tool call. `tool` only names the kind of card. */
  async confirm(
    tool: string,
    summary: string,
    input: object,
    signal: AbortSignal,
  ): Promise<Approval['status']> {
    const call = { tool, input, signal, from: null }
    return (await this.ask(call, this.conversation.turn, summary, { noEdit: true })).status
  }

  /** Closes the open cards and denies their tool calls. Cards that outlive the agents stay open. */
  closeApprovals(): void {
    const { conversation, deps } = this
    this.reportClosed(deps.approvals.closePending(conversation.key, 'interrupted', outlivesAgents))
  }

  /** Lets the agents go on without an answer to their cards. Returns false if they wait for none. */
  continueWithoutAnswers(): boolean {
    if (this.awaited.size === 0) return false
    this.unansweredTurn = this.conversation.turn
    for (const id of [...this.awaited.keys()]) this.continueWithoutAnswer(id)
    return true
  }

  /**
   * Lets the agent go on without an answer to this card. A question is declined. Most other cards stay open: if the
   * person allows one later, its call runs in a turn of its own.
   */
  private continueWithoutAnswer(id: string): void {
    const { conversation, deps } = this
    const card = deps.approvals.get(id)
    const call = this.awaited.get(id) ?? null
    const isQuestion = card?.tool === 'AskUserQuestion'
    // People in a room see a card only during its turn, and a secret can only go to the agent that asked for it.
    const endsWithTurn = isQuestion || conversation.kind === 'room' || card?.tool === SECRET_REQUEST
    if (call === null || endsWithTurn) {
      const closed = deps.approvals.closeOne(id, isQuestion ? 'declined' : 'interrupted')
      this.reportClosed(closed ? [closed] : [])
    } else deps.approvals.makeLate(id, call)
  }

  /**
   * Declines the open questions, because the person has written a message instead. The agent can read it only when it
   * no longer waits for an answer.
   */
  declineQuestions(): void {
    const { conversation, deps } = this
    this.unansweredTurn = null
    const questions = deps.approvals
      .pending(conversation.key)
      .filter(({ tool }) => tool === 'AskUserQuestion')
    this.reportClosed(questions.flatMap(({ id }) => deps.approvals.closeOne(id, 'declined') ?? []))
  }

  private reportClosed(closed: Approval[]): void {
    const { conversation, deps } = this
    for (const approval of closed) {
      deps.emit({ type: 'approval.decided', approval })
      conversation.log('approval.decided', { id: approval.id, status: approval.status })
    }
    if (closed.length > 0) conversation.refreshView()
  }

  /** Called when the agent has written this file, or has finished all its calls. */
  writeEnded(file?: string): void {
    this.writes.end(file)
  }

  /**
   * Decides about a call, and records whether it leaves an unfinished line in the terminal, whether the agent has read
   * other people's text, and which documents it makes.
   */
  private async decide(call: ToolCall): Promise<ToolDecision> {
    const { tool, input, agentId } = call
    const { from } = callOrigin(this.conversation, agentId)
    if (tool === TERMINAL_TYPE && !endsLine(input)) this.startingLines.add(call)
    const decision = await this.judge(call).finally(() => this.startingLines.delete(call))
    // A refused call has read nothing, and has typed no Enter.
    if (decision.behavior === 'deny') return decision
    if (tool === TERMINAL_TYPE) this.terminalUnfinished = !endsLine(decision.updatedInput ?? input)
    if (readsOthers(tool, this.ownCall(tool, input))) this.conversation.makeOriginStricter('exposed', agentId)
    if (!isWatched(from)) this.writes.begin(tool, decision.updatedInput ?? input)
    return decision
  }

  /** Applies the rules one after the other. Asks the person if none of them decides. */
  private async judge(call: ToolCall): Promise<ToolDecision> {
    // Read before the first await: the turn may end and another one begin in the meantime.
    const { turn } = this.conversation
    const { from, network } = callOrigin(this.conversation, call.agentId)
    const { vault } = this.deps
    // In a loop, since more secrets may be stored during each wait.
    for (let preparing = vault?.preparing(); preparing; preparing = vault?.preparing()) await preparing
    const settled = this.applyFixedRules(call) ?? (await this.applyBrowserAndVaultRules(call, turn))
    if (settled) return settled
    const { tool } = call
    const desktop = tool.startsWith(DESKTOP_TOOL)
    const terminal = tool.startsWith(TERMINAL_TOOL)
    if (network && terminal) {
      return this.refuse(REFUSALS.networkTerminal, 'network.tool-refused', { tool })
    }
    if (network && desktop) return this.refuse(REFUSALS.networkDesktop, 'network.tool-refused', { tool })
    if (desktop && !this.deps.desktopTargets) return deny(REFUSALS.noDesktop)
    if (terminal && (await this.terminalRunsUnasked(call, from))) {
      this.conversation.log('terminal.auto', { tool })
      return ALLOW
    }
    const hookless = from === 'exposed' && (await this.runsNoHook(call))
    const alwaysAsk = (await this.linksToSecret(call)) || call.alwaysAsk
    return this.consent({ ...call, hookless, ...(alwaysAsk && { alwaysAsk }) }, from, turn)
  }

  /** Whether it is known that the commits and new worktrees of a command run no hook. */
  private async runsNoHook({ tool, input }: ToolCall): Promise<boolean> {
    const { conversation, deps } = this
    const { runsCommitHook } = deps
    if (!runsCommitHook || tool !== 'Bash' || !/commit|worktree/.test(textField(input, 'command')))
      return false
    const folders = new ShellPaths(tool, input, conversation.cwd, deps.secrets).gitFolders()
    const hooked = await Promise.all(folders.map((folder) => runsCommitHook(folder)))
    return !hooked.includes(true)
  }

  private linksToSecret({ tool, input }: Pick<ToolCall, 'tool' | 'input'>): Promise<boolean> {
    const { secrets, trackedLinks } = this.deps
    return linksToSecret(followedPaths(tool, input, this.conversation.cwd, secrets), secrets, trackedLinks)
  }

  /** The rules that hold in every approval mode and need no other service. */
  private applyFixedRules({ tool, input, agentId, alwaysAsk }: ToolCall): ToolDecision | null {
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
    return this.inHandoff ? ALLOW : null // the turn that writes a handoff note never asks
  }

  /** The rules of the browser and of the vault. */
  private async applyBrowserAndVaultRules(call: ToolCall, turn: RunningTurn): Promise<ToolDecision | null> {
    const { conversation, deps } = this
    const { browser, vault } = deps
    const { tool, input, agentId } = call
    const caller = callerOrigin(conversation, agentId)
    const ownTurn = personTurnNow(conversation, agentId)
    const pageOrigin = tool.startsWith(BROWSER_TOOL)
      ? ((await browser?.browserOrigin(conversation.key)) ?? null)
      : null
    if (browser?.browserMeetRefused(tool, input, pageOrigin)) {
      return this.refuse(REFUSALS.meetingPage, 'browser.meet-refused', { tool })
    }
    if (!isVaultGated(tool)) return null
    if (!vault) return deny(REFUSALS.noVaultTool)
    const ask: VaultCall['ask'] = (...card) => this.ask({ ...call, from: caller }, turn, ...card)
    return vault.decide({ ...call, caller, ownTurn, pageOrigin, conversation, ask })
  }

  /**
   * Whether a call to the terminal runs without a card. Only in the person's own turn, to read the terminal or to type
   * a harmless line that the shell gets exactly as shown.
   */
  private async terminalRunsUnasked(call: ToolCall, from: TurnOrigin): Promise<boolean> {
    const { tool, input, agentId, helper, alwaysAsk } = call
    const { conversation, deps } = this
    const trusted =
      !helper && !alwaysAsk && conversation.kind !== 'room' && personTurnNow(conversation, agentId)
    if (tool === TERMINAL_READ) return trusted

    const continuesLine = this.terminalUnfinished || this.startingLines.size > 0
    const command = typedText(input)
    const reportedFolders = (await deps.terminalFolders?.(conversation.key)) ?? []
    const folders = this.terminalFolders.track(command, reportedFolders, conversation.cwd, deps.secrets)
    if (!trusted || continuesLine || !folders || !isWholeLine(input, deps.secrets.paths.platform))
      return false
    for (const cwd of folders) {
      const input = { command, cwd }
      if (this.classifyCall('Bash', input, from).decision === 'ask') return false
      if (await this.linksToSecret({ tool: 'Bash', input })) return false
    }
    // A pager or an editor would treat the typed text as its own commands.
    return !(await deps.terminalHolder?.(conversation.key))
  }

  /** Lets the call run if the rules or earlier consent cover it. Otherwise asks the person. */
  private async consent(call: ToolCall, from: TurnOrigin, turn: RunningTurn): Promise<ToolDecision> {
    const { tool, input, alwaysAsk, hookless } = call
    const { key, kind, cwd } = this.conversation
    const estimate = tool === IMAGE_RUN ? await this.estimatePrice(input) : null
    const facts = { estimate, hookless }
    const classify = (input: unknown) => this.classifyCall(tool, input, from, facts)
    // A person who asked for a plan wants to see it first, in every approval mode.
    const isPlan = tool === 'ExitPlanMode' && from === PERSON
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
    // Some commands need consent in spite of a rule, such as those that read a key. Their card offers no "always
    // allow".
    const noRule =
      rule !== null &&
      (alwaysAsk || this.classifyCall(tool, input, from, { rules: [rule] }).decision === 'ask')
    // Whether the call would need approval even if the agent had not read other people's text. The origin before that
    // is not stored, so assume "unattended".
    const asksAnyway = () => this.classifyCall(tool, input, 'unattended', { estimate }).decision === 'ask'
    // Whether the call needs approval only because it changes documents of the person's.
    const changesDocuments =
      from === 'exposed' &&
      !alwaysAsk &&
      this.classifyCall(tool, input, from, { ...facts, mayReplace: () => true }).decision === 'auto'
    const copiedNote = (input: unknown) =>
      printsCopiedSecret(tool, input, { cwd, secrets: this.deps.secrets }) ? COPIED_NOTE : undefined
    const warning = copiedNote(input)
    const notes = [
      from === 'exposed' && !asksAnyway() && EXPOSED_NOTE,
      changesDocuments && DOCUMENT_NOTE,
      !isWatched(from) && takesStrangersCode(tool, input) && STRANGERS_CODE_NOTE,
      warning,
    ]
    const summary = [question.summary, ...notes].filter(Boolean).join('\n')
    const approval = await this.ask({ ...call, from }, turn, summary, { noRule, target: warning })
    if (tool === 'AskUserQuestion') return answerOf(approval)
    if (approval.status === 'approved') estimate?.allowed?.()
    const decision = decisionOf(approval)
    // A card without a warning is outdated if the person has copied a secret since it was shown.
    const stillApplies = async () =>
      (warning || !copiedNote(approval.input)) && (!question.stillApplies || (await question.stillApplies()))
    // The page, the program or the clipboard has changed since the question, so ask again.
    if (decision.behavior === 'allow' && !(await stillApplies())) {
      const again = await this.consent({ ...call, input: approval.input }, from, turn)
      return again.behavior === 'allow' ? { ...decision, ...again } : again
    }
    if (decision.behavior === 'allow') question.allowed?.(approval.input)
    if (decision.behavior === 'allow' && changesDocuments) {
      for (const file of this.writes.documentsOf(tool, approval.input))
        this.deps.approvalSettings.documents.allow(file)
    }
    if (decision.behavior === 'allow' && !alwaysAsk && !approval.once) {
      for (const one of question.covers(approval.input)) this.approvedKinds.add(one)
    }
    return decision
  }

  private async estimatePrice(input: unknown): Promise<ImageEstimate | null> {
    const { key, cwd } = this.conversation
    try {
      return (await this.deps.toolEstimate?.(key, cwd, input)) ?? null
    } catch {
      return null // a run without a price needs consent
    }
  }

  /** Shows a card to the person and waits for the decision. */
  private async ask(
    { tool, input, signal, from }: ToolCall & { from: TurnOrigin | null },
    turn: RunningTurn,
    summary: string,
    { created, target, ...options }: CardOptions = {},
  ): Promise<Answer> {
    // The agent may have been stopped during an earlier wait. Nobody would close a card created now.
    if (signal?.aborted || turn?.interrupted) return { status: 'interrupted', input }
    const { conversation, deps } = this
    const late = from === null ? null : { origin: from, cwd: conversation.cwd, target }
    const known = late && this.earlierAnswer({ tool, input, summary }, turn, late)
    if (known) return known
    const approval = deps.approvals.create(conversation.key, tool, summary, input, {
      // An edited run would have another price than the card shows.
      ...((conversation.lacks('editApproval') || tool === IMAGE_RUN) && { noEdit: true }),
      ...options,
    })
    created?.(approval.id)
    const withdraw = () => {
      // The agent has cancelled only this call. It or another sub-agent may still wait for other cards.
      const closed = deps.approvals.closeOne(approval.id, 'interrupted')
      if (closed) this.reportClosed([closed])
    }
    signal?.addEventListener('abort', withdraw, { once: true })
    deps.emit({ type: 'approval.requested', approval })
    conversation.log('approval.requested', { id: approval.id, tool })
    conversation.refreshView()
    this.awaited.set(approval.id, late)
    const answer = deps.approvals.waitFor(approval.id)
    if (turn && turn === this.unansweredTurn) this.continueWithoutAnswer(approval.id)
    const settled = await answer
    this.awaited.delete(approval.id)
    signal?.removeEventListener('abort', withdraw)
    conversation.refreshView()
    return settled
  }

  /**
   * The answer to the same question from an earlier turn whose agent went on without it. Status "pending": still
   * unanswered. Null: ask now.
   */
  private earlierAnswer(
    question: Pick<Approval, 'tool' | 'input' | 'summary'>,
    turn: RunningTurn,
    { origin, cwd, target }: LateCall,
  ): Answer | null {
    const { conversation, deps } = this
    const { approvals } = deps
    // The id of the approval, if this turn was started to run a call that the person has allowed late.
    const id = lateCallApprovalId(turn?.tag) ?? ''
    const lateCall = approvals.late.get(id)
    const allowed = lateCall?.cwd === cwd && lateCall.target === target ? approvals.get(id) : null
    if (allowed && allowed.status !== 'pending' && isSameCall(allowed, question)) {
      approvals.late.use(id)
      return { status: 'approved', input: question.input, once: true }
    }
    const openCard = approvals
      .pending(conversation.key)
      .find((card) => card.late && isSameCall(card, question))
    if (!openCard) return null
    if (!isWatched(origin)) return { status: 'pending', input: question.input }
    // The person is here, so a new card replaces the late one, and the agent waits for its answer.
    const closed = approvals.closeOne(openCard.id, 'interrupted')
    this.reportClosed(closed ? [closed] : [])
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

/** The person answers a question by editing the card: the choices are in its input. */
const answerOf = ({ status, input }: Answer): ToolDecision => {
  const { answers } = fields(input)
  if (status === 'edited' && typeof answers === 'object' && answers !== null) {
    return { behavior: 'allow', updatedInput: input }
  }
  return deny(status === 'interrupted' ? REFUSALS.stopped : REFUSALS.questionSkipped)
}
