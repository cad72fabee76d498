import type { Feature, ProviderId } from '../agents/provider'
import type { Approval } from '../approvals/approval'
import type { AppCard } from './app-view'
import type { UiCard } from './ui-card'

export type ConversationKind = 'zun' | 'project' | 'room' | 'check'
/** The engine's error for a conversation that was deleted. */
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

/** Additional data of a message. Each area that posts its own kind of message adds its fields here. */
export interface MessageMeta {
  kind?: string
  /** One-line summaries of what the agent did in the turn since its previous message. */
  steps?: string[]
  images?: ImageRef[]
  files?: FileRef[]
  /** Never stored. The message still waits to be sent, or the agent has not read it yet. */
  queued?: true
  /** The turn failed. A system message with this mark gives the reason; an answer with it may be incomplete. */
  failed?: true
  /** The senders of a team-network message, which may be the person's own computers. */
  from?: string
  /**
   * How the agent continued after an account switch. 1: in the same session, 2: in a copy of it, 3: in a new one with a
   * summary.
   */
  ladder?: number
  /** The check that wrote a message of kind "check". */
  check?: { id: string; title: string }
  /** The card of a message of kind "ui". */
  ui?: UiCard
  /** The tool result of a message of kind "app". */
  app?: AppCard
  /** The conversation that this one was handed over to or from. */
  handoff?: HandoffLink
  /** The thread that the message is about. On a thread's task: the coordinator that assigned it. */
  thread?: ThreadLink & { state?: ThreadState }
  /** Only on the morning card of the decision box: the ids of approvals that have waited for days. */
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
  /** Index of the agent's phase in `phases`. */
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

/** A short summary for a person who returns to the conversation. */
export interface SessionBrief {
  /** What was last finished or decided. */
  done: string
  /** The next step. */
  next: string
  /** The next step needs the person. */
  needsMe: boolean
  at: number
}

/** A question that the person asked about a conversation. It does not become part of the conversation. */
export interface SideItem {
  id: string
  question: string
  status: 'answering' | 'done' | 'failed'
  /** The answer, or the reason of a failure; null while waiting. */
  answer: string | null
  askedAt: number
}

/** How a long conversation continues in a new one. `to` and `toTitle` are missing once the new one was deleted. */
export type HandoffView =
  | { state: 'due'; dueAt: number }
  | { state: 'writing' | 'failed' | 'skipped' }
  | { state: 'done'; to?: string; toTitle?: string }

/**
 * State of a thread: a conversation that works for another one, its coordinator. "slot": it waits until fewer threads
 * run.
 */
export type ThreadState = 'slot' | 'waiting' | 'working' | 'done' | 'failed' | 'removed'

/** A thread, as its coordinator shows it. */
export interface ThreadView {
  id: string
  /** `key` and the fields below belong to the thread's conversation. */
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
  /** Time of the first message; missing while there is none. */
  startedAt?: number
  accountId: string | null
  subagents: SubagentView[]
  workflows: WorkflowView[]
  /** Number of pending approvals. Like `background` and `contextTokens`, only while the conversation is loaded. */
  asking?: number
  /** The number of tasks that the agent runs in the background, outside turns. */
  background?: number
  contextTokens?: number
  handoff?: HandoffView
  /** The conversation can have threads. */
  coordinator?: true
  /** The person may tag projects and computers that threads can be sent to. */
  tags?: true
  /** The coordinator, when this conversation is a thread. */
  threadOf?: ThreadLink & { state: ThreadState }
  workflowMode: boolean
  /** Like `codeSetting`, missing from older PCs, which only know on and off. */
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
  /** Earlier conversations were put aside for this one. Their messages can be loaded before its first message. */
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

/** From this context size on, the application suggests a new conversation. */
export const CONTEXT_SUGGEST_TOKENS = 300_000
