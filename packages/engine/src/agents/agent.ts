import type { ImageInput, TodoItem, WorkflowProgress } from '@pelmoria/contract'
import type { Channel } from './channel'
import type { GatewayGrant } from './gateway-grant'

export type { ImageInput }

/** The answer to an agent that wants to use a tool. `updatedInput` replaces the input that it asked with. */
export type ToolDecision =
  { behavior: 'allow'; updatedInput?: unknown } | { behavior: 'deny'; message: string }

export type TodoOp =
  | { type: 'create'; id: string; subject: string }
  | { type: 'update'; id: string; status?: TodoItem['status']; subject?: string }
  | { type: 'delete'; id: string }
  | { type: 'list'; items: TodoItem[] }
  /** The list changed in a way that only a new reading shows. */
  | { type: 'touched' }

export type AgentError = 'rate_limit' | 'authentication_failed' | 'oauth_org_not_allowed' | 'other'

/** Everything that an agent does, in one vocabulary for all providers. */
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
  /** What the agent begins with: a sent message, the prompt of a job that it had planned, or news of its own tasks. */
  | { kind: 'prompted'; prompt: string }
  /** A sent message that the agent had read already, from an earlier child of the same conversation. */
  | { kind: 'read-before'; id: string }
  /** A sent message that the agent will not read any more. */
  | { kind: 'withdrawn'; id: string }
  | { kind: 'context'; tokens: number }
  | { kind: 'assistant-text'; text: string }
  | { kind: 'activity'; text: string; tool?: undefined }
  /** Without a text the conversation words it. */
  | { kind: 'activity'; text?: string; tool: { name: string; input: unknown } }
  /** The results of all tools that the agent has called are there. */
  | { kind: 'tools-done' }
  | { kind: 'file-touched'; path: string }
  | { kind: 'todos'; op: TodoOp }
  | { kind: 'mcp-result'; id: string; tool: string; input: unknown; result: object; isError: boolean }
  | AgentResult

/** The end of a turn with its answer or its failure. */
export interface AgentResult {
  kind: 'result'
  ok: boolean
  text: string
  error: AgentError | null
  resetsAt: number | null
  /** The sent messages that this answers; empty when the agent does not say. */
  answers: string[]
  /** The agent began this turn by itself, to report on work in the background. */
  ownTurn?: true
  /** The agent had planned for itself to work on this now. */
  planned?: true
  /** The message was this "/command", which the agent program has run by itself. */
  command?: string
  /** The service will not take the message as it is, however often it is sent. */
  refused?: true
  /** The agent's record of the conversation no longer exists, or it cannot go on with it. */
  transcriptGone?: true
}

export interface AgentHandle {
  /**
   * Queues one message and gives its id. With `lastingId` a later child of the conversation can tell whether the agent
   * has read it. With `verbatim` the program itself acts on nothing in it: it reads no "@path" and runs no "/command".
   */
  send(text: string, images?: ImageInput[], lastingId?: string, verbatim?: boolean): string
  /** Stops the running turn, which still ends with a result or with the child's end. */
  interrupt(): Promise<void>
  /** Ends the child; done once `exited` has settled. */
  close(): Promise<void>
  readonly events: Channel<AgentEvent>
  readonly exited: Promise<{ code: number | null }>

  // What not every agent offers.
  /** Takes back a sent message; false when the agent has read it already. */
  withdraw?(id: string): Promise<boolean>
  mcpStatus?(): Promise<{ name: string; status: string; tools: string[] }[]>
  mcpTools?(): Promise<{ server: string; status: string; tools: { name: string; meta: object | null }[] }[]>
  readResource?(server: string, uri: string): Promise<unknown>
  callTool?(tool: string, args: object): Promise<unknown>
  reconnectMcp?(server: string): Promise<void>
  setWorkflowMode?(on: boolean): Promise<void>
  /** From the next message on; null goes back to the agent's own choice. */
  setModel?(model: string | null): void
}

/** Our instructions for one kind of work: the file "SKILL.md" in the folder. */
export interface AgentSkill {
  name: string
  description: string
  folder: string
}

/** The person's consent to what the settings of a folder do by themselves. */
export interface FolderConsent {
  /** Asks for it if need be. The signal fires when the agent is not to start any more. */
  mayAct(signal: AbortSignal): Promise<boolean>
  /**
   * Whether it covers the settings as they are now. An agent that has moved to another work tree gets those of that one
   * when its program reads them again, so `at` is where it works.
   */
  isGiven(at?: string): Promise<boolean>
  /**
   * For a program that can only be kept from a folder's settings by the name of another folder. It reads some settings of
   * the folders above that too, so these must be the person's own.
   */
  readonly emptyFolder: string
}

/** How an agent child is started. The conversation fills the first group, the engine the second. */
export interface AgentChildOptions {
  cwd: string
  accountDir: string
  resume?: string
  forkSession?: true
  workflowMode?: true
  codeMode?: true
  model?: string
  /** The permission check. The signal fires when the child no longer needs the answer. */
  canUseTool(
    tool: string,
    input: unknown,
    signal?: AbortSignal,
    agentId?: string,
    how?: { alwaysAsk?: true },
  ): Promise<ToolDecision>
  /** A refusal that holds before the agent's own rules apply, or null. */
  refuseTool(tool: string, input: unknown, agentId?: string): string | null
  /** True: the call must reach `canUseTool` even where the agent's own settings would allow it. */
  askTool(tool: string, input: unknown, agentId?: string): boolean
  /** Whether the conversation's rules would let this call run without asking. */
  runsUnasked(tool: string, input: unknown): boolean
  /** Whether the current turn asks nothing. */
  unaskedTurn(): boolean

  folderConsent?: FolderConsent
  mcpServers?: Record<string, unknown>
  settings?: object
  plugins?: { type: 'local'; path: string }[]
  extraPath?: string[]
  env?: Record<string, string>
  disallowedTools?: string[]
  /** How many sub-agents the child may run at once. */
  agentCap?: number
  /** The way to the conversation's tool servers, for children that cannot host them. */
  gateway?: GatewayGrant | null
  /** What the plug-in teaches, for children that cannot load it. */
  skills?(): Promise<AgentSkill[]>
  /** Whether the provider offers this model now. */
  modelOffered?(model: string): Promise<boolean>
}

/** A child that cannot be started for this provider; the message is a finished text for the person. */
export class ProviderRefusal extends Error {
  override readonly name = 'ProviderRefusal'
}
