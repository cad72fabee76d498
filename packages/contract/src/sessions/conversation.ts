import type { Feature, ProviderId } from '../agents/provider'
import type { Approval } from '../approvals/approval'
import type { AppCard } from './app-view'
import type { UiCard } from './ui-card'

export type ConversationKind = 'zun' | 'project' | 'room' | 'check'
/** The engine's answer to a call for a conversation that was deleted. */
export const NO_SUCH_CONVERSATION = '대화를 찾을 수 없어요'

export type Phase = 'idle' | 'starting' | 'running'
export type TurnStatus = 'running' | 'done' | 'failed' | 'interrupted'
export type EndedTurnStatus = Exclude<TurnStatus, 'running'>

export interface ImageRef {
  id: string
  mediaType: string
}

export interface FileRef {
  id: string
  name: string
  mediaType: string
  size: number
}

/** What a message carries beside its text. Every area that posts messages of its own kind adds its fields here. */
export interface MessageMeta {
  kind?: string
  /** One-line summaries of the tool calls of the turn that this answer ends. */
  steps?: string[]
  images?: ImageRef[]
  files?: FileRef[]
  /** Never stored: the message is held, or steered and not yet taken up. */
  queued?: true
  /** The turn failed: a system message says why, an answer is all that the agent gave. */
  failed?: true
  /** Sender of a team-network message. */
  from?: string
  /** How far an account switch had to go (1 to 3). */
  ladder?: number
  /** The check that wrote a message of kind "check". */
  check?: { id: string; title: string }
  /** The card of a message of kind "ui". */
  ui?: UiCard
  /** The result of a message of kind "app". */
  app?: AppCard
  /** The conversation that a handoff went to or came from. */
  handoff?: HandoffLink
  /** The thread that a message is about; for what a thread was given to do, its coordinator. */
  thread?: ThreadLink & { state?: ThreadState }
  /** On the morning card of the decision box: the approvals that have waited for days. */
  decisions?: { old: string[] }
}

export interface HandoffLink {
  key: string
  title: string
}

export interface ThreadLink extends HandoffLink {
  projectId?: string
}

export interface ChatMessage {
  id: string
  role: 'user' | 'assistant' | 'system'
  text: string
  ts: number
  meta?: MessageMeta
}

export interface TodoItem {
  id: string
  subject: string
  status: 'pending' | 'in_progress' | 'completed'
}

export type BackgroundStatus = 'running' | 'done' | 'failed' | 'stopped'

export interface SubagentView {
  id: string
  title: string
  agentType: string | null
  status: BackgroundStatus
  startedAt: number
}

export interface WorkflowAgent {
  label: string
  /** Place of the agent's phase in the workflow's phases. */
  phase: number | null
  state: 'waiting' | BackgroundStatus
  model: string | null
  result?: string
}

export interface WorkflowProgress {
  phases: { title: string }[]
  agents: WorkflowAgent[]
}

export interface WorkflowView extends WorkflowProgress {
  id: string
  name: string
  description: string
  status: BackgroundStatus
  startedAt: number
  endedAt: number | null
}

export type ModeSetting = 'off' | 'on' | 'auto'
export type CodeModeReason = 'judged' | 'failed' | 'not-person' | 'old-cli' | 'restarted' | 'started'

/** A note about a conversation for the person who comes back to it. */
export interface SessionBrief {
  /** The last thing finished or settled. */
  done: string
  /** The next step. */
  next: string
  /** That step waits on the person. */
  needsMe: boolean
  at: number
}

/** A question that the person asked beside a conversation, which keeps nothing of it. */
export interface SideItem {
  id: string
  question: string
  status: 'answering' | 'done' | 'failed'
  /** The answer or why there is none; null while answering. */
  answer: string | null
  askedAt: number
}

/** How a long conversation goes on in a new one, which has no key any more once it is removed. */
export type HandoffView =
  | { state: 'due'; dueAt: number }
  | { state: 'writing' | 'failed' | 'skipped' }
  | { state: 'done'; to?: string; toTitle?: string }

/** What a conversation is at that works for another one, its coordinator. With "slot" it waits until it may run. */
export type ThreadState = 'slot' | 'waiting' | 'working' | 'done' | 'failed' | 'removed'

/** One conversation that works for another one, as the other one sees it. */
export interface ThreadView {
  id: string
  /** Of its conversation, like the rest. */
  key: string
  title: string
  state: ThreadState
  asking: number
  brief: SessionBrief | null
  lastReportAt: number | null
  busy: boolean
  projectId: string
}

export interface SessionView {
  key: string
  projectId: string | null
  title: string
  phase: Phase
  updatedAt: number
  /** Time of the first message; absent while there is none. */
  startedAt?: number
  accountId: string | null
  subagents: SubagentView[]
  workflows: WorkflowView[]
  /** Pending approvals; only while the conversation is loaded, like `background` and `contextTokens`. */
  asking?: number
  /** How much the agent does on its own, outside turns. */
  background?: number
  contextTokens?: number
  handoff?: HandoffView
  /** Other conversations may work for this one. */
  coordinator?: true
  /** The person may tag the projects and computers that such work may go to. */
  tags?: true
  /** The conversation that this one works for. */
  threadOf?: ThreadLink & { state: ThreadState }
  workflowMode: boolean
  /** Absent, like `codeSetting`, in the views of a PC that only knows on and off. */
  workflowSetting?: ModeSetting
  codeMode: {
    on: boolean
    locked: boolean
    active: boolean | null
    blocked: string | null
    auto?: 'judging' | CodeModeReason
  }
  codeSetting?: ModeSetting
  brief: SessionBrief | null
  archivedAt: number | null
  lastTurnFailed: boolean
  /** Project conversations only. */
  provider?: { id: ProviderId; locked: boolean; lacks: Feature[]; model?: string | null }
  beta?: { on: boolean; locked: boolean }
}

export interface ConversationHistory {
  key: string
  messages: ChatMessage[]
  /** There are conversations that were put aside for this one. They can be read as what was said before it. */
  putAside?: true
  phase: Phase
  held: number
  background: number
  accountId: string | null
  /** Absolute paths of the files that the agent wrote inside the conversation's folder. */
  createdFiles: string[]
  approvals: Approval[]
  todos: TodoItem[]
}

/** From this context size on, a new conversation is suggested. */
export const CONTEXT_SUGGEST_TOKENS = 300_000
