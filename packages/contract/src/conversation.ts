import type { Approval } from './approval'
import type { Feature, ProviderId } from './provider'

export type ConversationKind = 'zun' | 'project' | 'room' | 'check'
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
  /** Sender of a team-network message. */
  from?: string
  /** How far an account switch had to go (1 to 3). */
  ladder?: number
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
  workflowMode: boolean
  workflowSetting: ModeSetting
  codeMode: {
    on: boolean
    locked: boolean
    active: boolean | null
    blocked: string | null
    auto?: 'judging' | CodeModeReason
  }
  codeSetting: ModeSetting
  archivedAt: number | null
  lastTurnFailed: boolean
  /** Project conversations only. */
  provider?: { id: ProviderId; locked: boolean; lacks: Feature[]; model?: string | null }
  beta?: { on: boolean; locked: boolean }
}

export interface ConversationHistory {
  key: string
  messages: ChatMessage[]
  phase: Phase
  held: number
  background: number
  accountId: string | null
  /** Absolute paths of the files that the agent wrote inside the conversation's folder. */
  createdFiles: string[]
  approvals: Approval[]
  todos: TodoItem[]
}
