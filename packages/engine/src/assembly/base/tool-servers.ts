/*
 * Decides which tool servers an agent gets and how they reach it. A single `AppServers` makes the
 * choice for Claude's start options as well as for the gateway, so both follow the same rules. The
 * gateway knows a conversation only by its key and looks it up when asked. `start` opens it with
 * the engine, and `stop` closes it.
 */
import type { AgentChildOptions } from '../../agents'
import type { AppStore } from '../../apps'
import type { AppServer, Area } from '../../area'
import type { Core } from '../../core'
import type { Conversation, SessionManager } from '../../sessions'
import { agentSkills } from '../../skills'
import { isOwn, MODES_SERVER, modesMcpFor, startGateway, UI_SERVER, uiMcpFor } from '../../tool-servers'
import type { Contributions } from '../contributions'
import { AppServers } from './app-servers'
import type { BaseNeeds } from './base-needs'
import { claudeChildExtras } from './child-extras'
import { ToolGateway } from './tool-gateway'

interface ToolServerNeeds extends BaseNeeds {
  apps: Pick<AppStore, 'deniedSkills' | 'list'>
  contributions: Pick<Contributions, 'toolServers'>
  /**
   * Asked at each use and not at creation, so the session manager may be created after the tool
   * servers.
   */
  getSessions(): SessionManager
}

export interface ToolServers
  extends Pick<AppServers, 'toolAvailable'>,
    Pick<ToolGateway, 'gateway' | 'gatewayFor' | 'appToolsNow' | 'childEnded'> {
  childExtras(conversation: Conversation): Partial<AgentChildOptions>
  /** The tool servers and apps that a new agent of the conversation could use. */
  offersNow(conversation: Conversation): string[]
  /** The application's skills, for Codex and Gemini. `childExtras` is only for Claude. */
  skills: NonNullable<AgentChildOptions['skills']>
}

/** Servers that depend only on their conversation. */
const CONVERSATION_SERVERS: readonly AppServer[] = [
  {
    ...UI_SERVER,
    tool: 'ui',
    available: isOwn,
    // Each server is bound to its conversation, so a card is posted where the agent called the
    // tool. The title becomes the text of the message, and the whole card goes into its metadata.
    server: (conversation) =>
      uiMcpFor((card) => conversation.post('assistant', card.title, { kind: 'ui', ui: card })),
  },
  {
    ...MODES_SERVER,
    available: isOwn,
    server: (conversation) => modesMcpFor((change) => conversation.agentModes(change)),
  },
]

/** Gives the areas' tool servers to the agents: directly to Claude, and through the gateway to the others. */
export const createToolServers = (
  { settings, log }: Core,
  { world, stores, apps, contributions, getSessions }: ToolServerNeeds,
) => {
  const servers = new AppServers(settings, contributions)
  const toolGateway = new ToolGateway({
    startGateway: world.startGateway ?? startGateway,
    // For a key without a conversation, the gateway denies the tool call and lists no servers.
    conversation: (key) => getSessions().get(key),
    servers: (conversation) => servers.appServersFor(conversation),
  })
  // These can be taken out of the object because they are arrow functions and keep their `this`.
  // `stop` is an ordinary method, so it is called on `toolGateway` below.
  const { gateway, gatewayFor, appToolsNow, childEnded } = toolGateway
  return {
    toolAvailable: (tool, kind) => servers.toolAvailable(tool, kind),
    childExtras: claudeChildExtras({ world, stores, settings, servers, apps }),
    // Server names come first, then the ids of installed apps. The empty array makes `flatMap`
    // leave out an app that is not installed.
    offersNow: (conversation) => [
      ...servers.availableTo(conversation).map(({ name }) => name),
      ...apps.list().flatMap(({ id, installed }) => (installed ? id : [])),
    ],
    skills: () => agentSkills(stores.harness, apps),
    gateway,
    gatewayFor,
    appToolsNow,
    childEnded,
    toolServers: CONVERSATION_SERVERS,
    // A failure is only logged, so it does not keep the engine from starting. `gateway` keeps its
    // first promise, so no later call tries again.
    start: () => gateway().catch((error: unknown) => log('gateway.failed', null, { error: String(error) })),
    stop: () => toolGateway.stop(),
  } satisfies Area & ToolServers
}
