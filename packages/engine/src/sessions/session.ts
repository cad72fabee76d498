import type {
  ChatMessage,
  MessageMeta,
  ModeSetting,
  ProviderId,
  SessionView,
  TodoItem,
} from '@pelmoria/contract'
import type { AgentEvent } from '../agents'
import type { CheckedConversation, SecretPaths, TurnOrigin } from '../approvals'
import { workingInBackground } from './child/background-work'
import { liveConnections, reconnectMcp } from './child/connections'
import { loginDirNow } from './child/start-login'
import { readTodos } from './child/todos'
import { close } from './close'
import type { Conversation, ModesAnswer } from './conversation'
import { onEvent, onExit } from './events/agent-events'
import { guarded } from './guarded'
import { armHandoff, clearHandoffWait } from './handoff/due'
import { handoffTurnEnded, refuseInHandoff } from './handoff/note-turn'
import { waitForReset } from './limits/limit-wait'
import { agentModes } from './modes/agent-modes'
import { setBeta } from './modes/beta'
import { setCodeSetting } from './modes/code-mode'
import { setModel, setProvider } from './modes/provider-choice'
import { setWorkflowSetting } from './modes/workflow-mode'
import type { ToolCheck } from './session-deps'
import type { Connections } from './state/connections'
import { SessionState } from './state/session-state'
import type { ResetWait, TurnEnd } from './state/turn-record'
import { endStall } from './turns/end-stall'
import { dropHeld } from './turns/held-messages'
import { interrupt } from './turns/interrupt'
import { makeOriginStricter } from './turns/make-origin-stricter'
import { post } from './turns/posting'
import { receive, send } from './turns/send'
import type { SendOptions } from './turns/send-options'
import { givenTitle } from './turns/titles'
import { answersContaining, latestMessages, messagesBefore } from './views/messages'
import { sessionView } from './views/view'

/**
 * One conversation with one agent. Other areas see it as a `Conversation`. The functions of this area take the session
 * as an argument. They are methods too only where other areas call them, or where an import would make a circle.
 */
export class Session extends SessionState implements Conversation, CheckedConversation {
  check: ToolCheck = this.deps.permissionCheck(this)

  get conversation(): this {
    return this
  }

  get accountDir(): string {
    return loginDirNow(this)
  }

  decideFor(...call: Parameters<ToolCheck['decideFor']>): ReturnType<ToolCheck['decideFor']> {
    return this.check.decideFor(...call)
  }

  confirm(...question: Parameters<ToolCheck['confirm']>): ReturnType<ToolCheck['confirm']> {
    return this.check.confirm(...question)
  }

  endStall(): void {
    guarded(this, 'end-stall', () => endStall(this))
  }

  automationChangeRefusal(): string | null {
    return this.check.automationChangeRefusal()
  }

  send(text: string, options?: SendOptions): string {
    return send(this, text, options)
  }

  /** Handles a message from the team network. */
  receive(text: string, from: string, fromOwnPc?: boolean): string {
    return receive(this, text, from, fromOwnPc)
  }

  /**
   * Stops the agent's work. With `takeBack`, deletes the messages that it has not worked on yet, and returns their
   * texts.
   */
  interrupt(takeBack = false, removing = false): Promise<string[]> {
    return interrupt(this, takeBack, removing)
  }

  dropHeld(msgId: string): boolean {
    return dropHeld(this, msgId)
  }

  /** Lowers the trust in the agent's unattended work after it has read content of that origin. */
  makeOriginStricter(origin: TurnOrigin, agentId?: string): void {
    makeOriginStricter(this, origin, agentId)
  }

  /** Gives a held message a less trusted origin. */
  raiseHeld(msgId: string, network: TurnOrigin): void {
    this.queue.makeOriginStricter(msgId, network)
  }

  post(role: ChatMessage['role'], text: string, meta?: MessageMeta): ChatMessage {
    return post(this, role, text, meta)
  }

  /** The newest messages, or the newest before the message `before`; oldest first. */
  history(limit = 200, before?: string): ChatMessage[] {
    return before === undefined ? latestMessages(this, limit) : messagesBefore(this, before, limit)
  }

  /** The texts of the agent's answers that contain `text`, including answers from before `startOver`. */
  answersContaining(text: string): string[] {
    return answersContaining(this, text)
  }

  latestTurns(count: number): ReturnType<Conversation['latestTurns']> {
    const turns = this.deps.tables.turns.latest(this.key, count)
    return turns.map((turn) => ({ ...turn, tools: [...(this.turnTools.get(turn.id) ?? [])] }))
  }

  /** Empty at first. The stored list is then read, and an event reports it. */
  get todos(): TodoItem[] {
    if (this.todoList === null) {
      this.todoList = []
      readTodos(this, () => null)
    }
    return [...this.todoList]
  }

  view(): SessionView {
    return sessionView(this)
  }

  rename(title: string): void {
    this.record.setTitle(givenTitle(title))
    this.refreshView()
  }

  setArchived(on: boolean): void {
    const now = this.deps.clock.now()
    this.record.setArchived(on ? now : -now) // negative: taken out of the archive at that time
    this.log('session.archive', { on })
    this.refreshView()
  }

  setProvider(id: ProviderId): void {
    setProvider(this, id)
  }

  setModel(model: string | null): void {
    setModel(this, model)
  }

  setWorkflowSetting(setting: ModeSetting): Promise<void> {
    return setWorkflowSetting(this, setting)
  }

  setCodeSetting(setting: ModeSetting): void {
    setCodeSetting(this, setting)
  }

  /** In a beta conversation, the log records which provider and model each new thread uses. */
  setBeta(on: boolean): void {
    setBeta(this, on)
  }

  agentModes(input: unknown): Promise<ModesAnswer> {
    return agentModes(this, input)
  }

  onTurnEnd(listener: (end: TurnEnd) => void): () => void {
    this.turnEndListeners.add(listener)
    return () => {
      this.turnEndListeners.delete(listener)
    }
  }

  liveConnections(): Promise<Connections | null> {
    return liveConnections(this)
  }

  reconnectMcp(server: string): Promise<void> {
    return reconnectMcp(this, server)
  }

  onEvent(event: AgentEvent): void {
    onEvent(this, event)
  }

  onExit(): void {
    onExit(this)
  }

  /** Whether the agent works in the background or has scheduled a wake-up. */
  get workingAlone(): boolean {
    return this.plansToWake || (this.hasChild && workingInBackground(this))
  }

  waitForReset(wait: ResetWait): void {
    waitForReset(this, wait)
  }

  armHandoff(): void {
    armHandoff(this)
  }

  clearHandoffWait(): void {
    clearHandoffWait(this)
  }

  refuseInHandoff(tool: string, input: unknown, secrets: SecretPaths): string | null {
    return refuseInHandoff(this, tool, input, secrets)
  }

  handoffTurnEnded(end: TurnEnd): void {
    handoffTurnEnded(this, end)
  }

  close(): Promise<void> {
    return close(this)
  }
}
