/**
 * What an area adds to the engine. Each area builds one `Area` in its `area.ts`, which only `assembly/` imports. Its
 * `index.ts` must not export that file: these types depend on conversations, which import other areas.
 */
import type { ConversationKind, ProjectToolId } from '@pelmoria/contract'
import type { PermissionDeps } from './approvals'
import type { EventListener, HandlerFamily } from './core'
import type { Conversation, TurnEnd } from './sessions'
import type { CommandServer, OwnServer, ToolServer } from './tool-servers'

export interface Area {
  /** The engine methods that the area handles. */
  methods?: readonly HandlerFamily[]
  toolServers?: readonly AppServer[]
  sessionHooks?: Partial<SessionHooks>
  /** No two areas may provide the same hook. Otherwise the engine fails to start. */
  permissionHooks?: PermissionHooks
  /** Called with every event before the pages get it. */
  onEvent?: EventListener
  /**
   * Whether the area is working without the person watching. An update of the application waits until it has finished.
   */
  workingAlone?: () => boolean
  /** Called when the engine starts. `createEngine` must list it in its start order. */
  start?: () => unknown
  /**
   * Called when the engine stops, also if it was never started. Resolves when the area's work has ended. `createEngine`
   * must list it in its stop order.
   */
  stop?: () => unknown
}

/**
 * One of the application's own tool servers. `APP_SERVER_ROUTE` gives its place in the agents' list, and the providers
 * that get it.
 */
export interface AppServer extends OwnServer {
  /** The switch with which the person turns the server off. */
  tool?: ProjectToolId
  /** Whether conversations of this kind can have the server now. */
  available(kind: ConversationKind): boolean
  /** Whether this conversation can have the server, if `available` allows its kind. */
  offeredTo?(conversation: Conversation): boolean
  /** The factory may return nothing, so it is also called to find out whether the server is offered. */
  optional?: true
  /**
   * Called for each child start and each gateway request. Only a server with the route "claude" may return a command.
   */
  server(conversation: Conversation): Promise<ToolServer | undefined> | CommandServer | undefined
}

/** The areas' callbacks for conversations and projects, called in the order of the areas' list. */
export interface SessionHooks {
  turnEnded(conversation: Conversation, end: TurnEnd): void
  /** Called when the agent reports on work that was still running in the background when its turn ended. */
  backgroundReported(conversation: Conversation, end: TurnEnd): void
  /** Moves the area's data about a conversation to the conversation that replaces it. */
  handedOver(from: string, to: string): void
  /** Called when the assistant's conversation has begun anew under the same key. */
  startedOver(key: string): void
  /** Called before and after the removal of a project conversation. The second is called after a failure too. */
  sessionRemoving(key: string): void
  sessionRemoved(key: string): void
  /** Called before the project's conversations are removed. */
  projectRemoving(projectId: string): void
  /** Called if the removal of the project has failed. */
  projectKept(projectId: string): void
  /** Called when the conversation was removed. */
  forgetConversation(key: string): void
  /** If any area returns true, the conversation is neither archived nor handed over. */
  threadsBusy(key: string): boolean
  /** Rewrites a message for the agent. Each area gets the result of the one before. */
  forAi(text: string, conversation: Conversation): string
}

export type PermissionHooks = Pick<
  PermissionDeps,
  | 'browser'
  | 'desktopTargets'
  | 'runsCommitHook'
  | 'toolEstimate'
  | 'terminalFolders'
  | 'terminalHolder'
  | 'trackedLinks'
>
