import type { ConversationKind, ProjectToolId } from '@pelmoria/contract'
import { PROJECTS_SERVER, projectsMcpFor } from '../../projects'
import type { Session } from '../../sessions'
import { MODES_SERVER, modesMcpFor, type ToolServer, UI_SERVER, uiMcpFor } from '../../tool-servers'
import type { Projects } from './projects'

/** One of the application's own tool servers. */
export interface AppServer {
  name: string
  /** Offered to the agents of every AI, or to Claude alone. */
  route: 'both' | 'claude'
  /** The switch with which the person takes it away. */
  tool?: ProjectToolId
  /** Whether conversations of this kind can have it now. */
  available(kind: ConversationKind): boolean
  server(session: Session): Promise<ToolServer>
}

interface AppServerNeeds {
  projects: Projects
}

/** The person's own conversations, unlike those of guests and checks. */
export const isOwn = (kind: ConversationKind): boolean => kind === 'zun' || kind === 'project'

/** All of them, in the order in which agents see them. A further server is a further entry. */
export const appServers = ({ projects }: AppServerNeeds): AppServer[] => [
  {
    name: UI_SERVER,
    route: 'both',
    tool: 'ui',
    available: isOwn,
    server: (session) => uiMcpFor((card) => session.post('assistant', card.title, { kind: 'ui', ui: card })),
  },
  {
    name: PROJECTS_SERVER,
    route: 'both',
    available: isOwn,
    server: () => projectsMcpFor(projects.add),
  },
  {
    name: MODES_SERVER,
    route: 'claude',
    available: isOwn,
    server: (session) => modesMcpFor((change) => session.agentModes(change)),
  },
]
