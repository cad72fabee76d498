import { type ConversationKind, PROJECT_TOOL_IDS, type ProjectToolId } from '@pelmoria/contract'
import { type AgentChildOptions, TODO_ENV } from '../../agents'
import type { Session } from '../../sessions'
import {
  connectorsOffSettings,
  connectorsOn,
  projectMcpNames,
  readProjectTools,
  userMcpNames,
} from '../../tool-servers'
import type { Apps } from '../apps'
import type { EngineCore } from '../engine-core'
import { type AppServer, appServers, isOwn } from './app-servers'
import type { Projects } from './projects'
import { createToolGateway } from './tool-gateway'
import type { Upkeep } from './upkeep'

interface ToolServerNeeds {
  apps: Apps
  projects: Projects
  upkeep: Upkeep
}

export type ToolServers = ReturnType<typeof createToolServers>

/** Decides which tools the agent of a conversation gets, and brings them to it. */
export const createToolServers = (
  { settings, log, world, sessions }: EngineCore,
  { apps, projects, upkeep }: ToolServerNeeds,
) => {
  const servers = appServers({ projects })

  const toolAvailable = (tool: ProjectToolId, kind: ConversationKind): boolean =>
    servers.some((server) => server.tool === tool && server.available(kind))

  /** Guests and checks have no switches. */
  const switchedOff = ({ kind, projectId }: Session): ProjectToolId[] => {
    if (!isOwn(kind)) return []
    const off = readProjectTools(settings, projectId)
    return PROJECT_TOOL_IDS.filter((id) => off[id])
  }

  const appServersFor = (session: Session): AppServer[] => {
    const off = switchedOff(session)
    return servers.filter(
      ({ route, tool, available }) =>
        available(session.kind) &&
        (tool === undefined || !off.includes(tool)) &&
        (route === 'both' || session.providerId === 'claude'),
    )
  }

  /** The settings of an agent that does not get the person's own connectors; undefined where it does. */
  const withoutConnectors = ({ kind, projectId, cwd }: Session, own: string[]): object | undefined => {
    if (!isOwn(kind) || connectorsOn(settings, projectId)) return undefined
    const { userClaudeJson } = world
    return connectorsOffSettings(userMcpNames(userClaudeJson), own, projectMcpNames(userClaudeJson, cwd))
  }

  /** What a Claude agent is started with beside what its conversation says. */
  const childExtras = (session: Session): Partial<AgentChildOptions> => {
    const own = appServersFor(session)
    const connectorsOff = withoutConnectors(
      session,
      own.map(({ name }) => name),
    )
    const off: string[] = switchedOff(session).filter((tool) => toolAvailable(tool, session.kind))
    const { deniedSkills } = apps.store
    const plugin = upkeep.childOptions(session)
    return {
      ...plugin,
      ...(own.length > 0 && {
        mcpServers: Object.fromEntries(own.map(({ name, server }) => [name, () => server(session)])),
      }),
      ...(connectorsOff && { settings: connectorsOff }),
      env: {
        ...plugin.env,
        ...(isOwn(session.kind) && { [TODO_ENV]: '1' }),
        PELMORIA_TOOLS_OFF: [...off, ...(connectorsOff ? ['connectors'] : [])].join(','),
      },
      ...(deniedSkills.length > 0 && { disallowedTools: deniedSkills }),
    }
  }

  const gateway = createToolGateway({
    log,
    session: (key) => sessions().get(key),
    servers: (session) =>
      appServersFor(session).map(({ name, server }) => ({ name, server: () => server(session) })),
  })

  return { toolAvailable, childExtras, ...gateway }
}
