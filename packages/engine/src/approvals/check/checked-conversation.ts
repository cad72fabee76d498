import type { ConversationKind, Feature } from '@pelmoria/contract'
import type { TurnOrigin } from '../turn-origin'
import type { SecretPaths } from './secret-paths'

/** What the permission check reads of the asking agent's conversation. */
export interface CheckedConversation {
  readonly key: string
  readonly kind: ConversationKind
  readonly cwd: string
  /** The folder in which the agent program was started, or empty. The project's folder may have moved since. */
  readonly childCwd: string
  /** Whether it is a room conversation that works in a linked project folder. */
  readonly checkout: boolean
  /** Whether a coordinator gives this conversation its work. */
  readonly isThread: boolean
  /**
   * The coordinator through which the person has begun this thread; null if the thread was begun by a project manager, or
   * by a coordinator that had read text written by others.
   */
  readonly personsCoordinator: string | null
  /** The running turn itself, not a copy: a check that had to wait reads `interrupted` again. */
  readonly turn: {
    readonly network: TurnOrigin
    readonly tag: string | null
    readonly at: number
    readonly interrupted: boolean
  } | null
  /** Origin of the latest turn. */
  readonly lastNetwork: TurnOrigin
  /** Whom the agent acts for after something woke it, such as a job it had scheduled; null when nothing woke it. */
  readonly wokenFor: TurnOrigin | null
  /** The origins under which sub-agents and workflows were started, by their ids. */
  readonly networkAgents: ReadonlyMap<string, TurnOrigin>
  readonly liveNetworkAgents: ReadonlySet<string>
  readonly knownAgents: ReadonlySet<string>
  /** Whether the conversation's agent program lacks the feature. */
  lacks(feature: Feature): boolean
  /** Why the turn that writes a handoff note may not make this call; null when it may. */
  refuseInHandoff(tool: string, input: unknown, secrets: SecretPaths): string | null
  /**
   * Gives the agent, or the sub-agent with this id, a stricter origin because of what it has read. Work on the person's
   * own message keeps its origin.
   */
  makeOriginStricter(origin: TurnOrigin, agentId?: string): void
  log(kind: string, detail: object): void
  /** To be called after a change that the conversation's view shows. */
  refreshView(): void
}
