import type { ImageInput, TodoItem, WorkflowProgress } from '@pelmoria/contract'
import type { Channel } from './channel'
import type { GatewayGrant } from './gateway-grant'

export type { ImageInput }

/** The answer to an agent's tool call. `updatedInput` replaces the input of the call. */
export type ToolDecision =
  { behavior: 'allow'; updatedInput?: unknown } | { behavior: 'deny'; message: string }

export type TodoOp =
  | { type: 'create'; id: string; subject: string }
  | { type: 'update'; id: string; status?: TodoItem['status']; subject?: string }
  | { type: 'delete'; id: string }
  | { type: 'list'; items: TodoItem[] }
  /** The change cannot be derived from the event, so the to-do list has to be read again. */
  | { type: 'touched' }

export type AgentError = 'rate_limit' | 'authentication_failed' | 'oauth_org_not_allowed' | 'other'

/** Everything that an agent reports, in the same events for all providers. */
export type AgentEvent =
  | {
      kind: 'init'
      providerSessionId: string
      servers?: { name: string; status: string }[]
      tools?: string[]
      commands?: string[]
    }
  | { kind: 'running' }
  | { kind: 'idle' }
  | { kind: 'background'; ids: string[] }
  | {
      kind: 'subagent-started'
      id: string
      title: string
      agentType: string | null
      prompt: string
      providerSessionId?: string
    }
  | { kind: 'subagent-ended'; id: string; status: 'done' | 'failed' | 'stopped' }
  | { kind: 'workflow-started'; id: string; runId: string | null; name: string; description: string }
  | ({ kind: 'workflow-progress'; id: string; agentIds: string[] } & WorkflowProgress)
  | { kind: 'rate-limit'; status: string; resetsAt: number | null }
  | { kind: 'picked-up'; id: string }
  /** The agent starts to work on this prompt: a sent message, a scheduled job, or news of its background tasks. */
  | { kind: 'prompted'; prompt: string }
  /** A sent message that the agent had already read from an earlier child of the conversation. */
  | { kind: 'read-before'; id: string }
  /** A sent message that the agent will no longer read. */
  | { kind: 'withdrawn'; id: string }
  | { kind: 'context'; tokens: number }
  | { kind: 'assistant-text'; text: string }
  | { kind: 'activity'; text: string; tool?: undefined }
  /** Without `text`, the conversation describes the tool call itself. */
  | { kind: 'activity'; text?: string; tool: { name: string; input: unknown } }
  /** All tool calls of the agent have returned. */
  | { kind: 'tools-done' }
  | { kind: 'file-touched'; path: string }
  | { kind: 'todos'; op: TodoOp }
  | { kind: 'mcp-result'; id: string; tool: string; input: unknown; result: object; isError: boolean }
  | AgentResult

/** The end of a turn, with its answer or error message. */
export interface AgentResult {
  kind: 'result'
  ok: boolean
  text: string
  error: AgentError | null
  resetsAt: number | null
  /** Ids of the sent messages that this answers; empty if the agent does not name them. */
  answers: string[]
  /** The agent began this turn by itself, to report on a background task. */
  ownTurn?: true
  /** The turn was a wake-up that the agent had scheduled. */
  planned?: true
  /** The message was this "/command", which the agent program ran without its model. */
  command?: string
  /** The service refuses the message itself, so sending it again is pointless. */
  refused?: true
  /** The agent's record of the conversation is missing or unusable. */
  transcriptGone?: true
}

export interface AgentHandle {
  /**
   * Queues a message and returns its id. `lastingId` is an id that stays the same for later children, so that they can
   * recognise a message that was read already. With `verbatim` the program takes the text literally: it ignores "@path"
   * and "/command" in it.
   */
  send(text: string, images?: ImageInput[], lastingId?: string, verbatim?: boolean): string
  /** Stops the running turn. It still ends with a result, or the child exits. */
  interrupt(): Promise<void>
  /** Ends the child. Resolves after `exited`. */
  close(): Promise<void>
  readonly events: Channel<AgentEvent>
  readonly exited: Promise<{ code: number | null }>

  // The members below are missing in agents that do not support them.
  /** Takes back a sent message; false when the agent has read it already. */
  withdraw?(id: string): Promise<boolean>
  mcpStatus?(): Promise<{ name: string; status: string; tools: string[] }[]>
  mcpTools?(): Promise<{ server: string; status: string; tools: { name: string; meta: object | null }[] }[]>
  readResource?(server: string, uri: string): Promise<unknown>
  callTool?(tool: string, args: object): Promise<unknown>
  reconnectMcp?(server: string): Promise<void>
  setWorkflowMode?(on: boolean): Promise<void>
  /** Sets the model from the next message on; null for the agent's default. */
  setModel?(model: string | null): void
}

/** Our instructions for one kind of work, in the "SKILL.md" of the folder. */
export interface AgentSkill {
  name: string
  description: string
  folder: string
}

/** The person's consent to settings of a folder that run something automatically, such as hooks. */
export interface FolderConsent {
  /** Whether the person consents; asks them if necessary. `signal` aborts when the agent is no longer to be started. */
  mayAct(signal: AbortSignal): Promise<boolean>
  /**
   * Whether the consent covers the current settings. After an agent has moved to another git worktree, its program
   * reads the settings there, so `at` is the folder in which it works.
   */
  isGiven(at?: string): Promise<boolean>
  /**
   * Programs that cannot ignore a project's settings read those of this empty folder instead. They also read some
   * settings of its parent folders, so these must belong to the person.
   */
  readonly emptyFolder: string
}

/** How an agent child is started. The conversation sets the first group of options, the engine the second. */
export interface AgentChildOptions {
  cwd: string
  accountDir: string
  resume?: string
  forkSession?: true
  workflowMode?: true
  codeMode?: true
  model?: string
  /** The permission check. `signal` aborts when the child no longer needs the answer. */
  canUseTool(
    tool: string,
    input: unknown,
    signal?: AbortSignal,
    agentId?: string,
    how?: { alwaysAsk?: true },
  ): Promise<ToolDecision>
  /** Returns the reason to refuse the call before the agent's own rules apply, or null. */
  refuseTool(tool: string, input: unknown, agentId?: string): string | null
  /** Whether the call must reach `canUseTool` even if the agent's own settings would allow it. */
  askTool(tool: string, input: unknown, agentId?: string): boolean
  /** Whether the conversation's rules allow this call without asking. */
  runsUnasked(tool: string, input: unknown): boolean
  /** Whether the current turn never asks the person. */
  unaskedTurn(): boolean

  folderConsent?: FolderConsent
  mcpServers?: Record<string, unknown>
  settings?: object
  plugins?: { type: 'local'; path: string }[]
  extraPath?: string[]
  env?: Record<string, string>
  disallowedTools?: string[]
  /** The maximum number of sub-agents that run at once. */
  agentCap?: number
  /** Access to the conversation's tool servers, for children that cannot host them. */
  gateway?: GatewayGrant | null
  /** The skills of our plug-in, for children that cannot load it. */
  skills?(): Promise<AgentSkill[]>
  /** Whether the provider currently offers this model. */
  modelOffered?(model: string): Promise<boolean>
}

/** A provider's agent cannot be started. The message is shown to the person as it is. */
export class ProviderRefusal extends Error {
  override readonly name = 'ProviderRefusal'
}
