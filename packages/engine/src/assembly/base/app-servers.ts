import { type ConversationKind, PROJECT_TOOL_IDS, type ProjectToolId } from '@pelmoria/contract'
import type { AppServer } from '../../area'
import type { Settings } from '../../core'
import type { Conversation } from '../../sessions'
import { APP_SERVER_ROUTE, isOwn, readProjectTools } from '../../tool-servers'
import type { Contributions } from '../contributions'

/** Decides which of the areas' tool servers a conversation gets. */
export class AppServers {
  constructor(
    private readonly settings: Settings,
    private readonly contributions: Pick<Contributions, 'toolServers'>,
  ) {}

  toolAvailable(tool: ProjectToolId, kind: ConversationKind): boolean {
    return this.contributions.toolServers.some((server) => server.tool === tool && server.available(kind))
  }

  /** The tools that the person has turned off for the conversation. Guests and checks have no such switches. */
  switchedOff({ kind, projectId }: Conversation): ProjectToolId[] {
    if (!isOwn(kind)) return []
    const off = readProjectTools(this.settings, projectId)
    return PROJECT_TOOL_IDS.filter((tool) => off[tool] && this.toolAvailable(tool, kind))
  }

  /** The servers for this kind of conversation, including those that the person has turned off. */
  availableTo({ kind, providerId }: Pick<Conversation, 'kind' | 'providerId'>): AppServer[] {
    return this.contributions.toolServers.filter(
      ({ name, available }) =>
        (APP_SERVER_ROUTE[name] === 'both' || providerId === 'claude') && available(kind),
    )
  }

  appServersFor(conversation: Conversation): AppServer[] {
    const off = this.switchedOff(conversation)
    return this.availableTo(conversation).filter(
      (server) =>
        !(server.tool && off.includes(server.tool)) &&
        (server.offeredTo?.(conversation) ?? true) &&
        (!server.optional || providesServer(server, conversation)),
    )
  }
}

const providesServer = (entry: AppServer, conversation: Conversation): boolean => {
  const server = entry.server(conversation)
  // this server is not used; the agent creates another one and reports its failure
  Promise.resolve(server).catch(() => {})
  return server !== undefined
}
