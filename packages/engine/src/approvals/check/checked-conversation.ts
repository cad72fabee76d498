import type { ConversationKind, Feature } from '@pelmoria/contract'
import type { TurnOrigin } from '../turn-origin'
import type { SecretPaths } from './secret-paths'

/** What the permission check reads of the conversation whose agent asks; the conversation itself is one. */
export interface CheckedConversation {
  readonly key: string
  readonly kind: ConversationKind
  readonly cwd: string
  /** The folder that its agent program was started in: that of a project may have moved since. */
  readonly childCwd?: string
  /** A room conversation that works in a linked project folder. */
  readonly checkout: boolean
  /** A coordinator gives the conversation its work. */
  readonly isThread: boolean
  /** The running turn. A check that had to wait reads again whether it was stopped, so this is no copy. */
  readonly turn: {
    readonly network: TurnOrigin
    readonly tag: string | null
    readonly at: number
    readonly interrupted: boolean
  } | null
  /** Origin of the latest turn. */
  readonly lastNetwork: TurnOrigin
  /** Whom the agent acts for in what it was woken for, such as a job that it had planned; null when nothing woke it. */
  readonly wokenFor: TurnOrigin | null
  /** Origins under which sub-agents and workflows were started. */
  readonly networkAgents: ReadonlyMap<string, TurnOrigin>
  readonly liveNetworkAgents: ReadonlySet<string>
  readonly knownAgents: ReadonlySet<string>
  /** Whether the conversation's agent program lacks the feature. */
  lacks(feature: Feature): boolean
  /** Why the turn that writes a handoff note may not make this call; null when it may. */
  refuseInHandoff(tool: string, input: unknown, secrets: SecretPaths): string | null
  /** What the agent, or the sub-agent with this id, has read makes it act for someone less trusted, unless it is watched. */
  raiseOrigin(origin: TurnOrigin, agentId?: string): void
  log(kind: string, detail: object): void
  /** The conversation's view changed. */
  refreshView(): void
}
