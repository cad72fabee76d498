/*
 * Decides for one session which application tool servers its agent gets and which start options
 * follow from that. The kind of conversation, the project's switches and the provider narrow the
 * list of servers. The start options then combine that list with the plug-in's options, the
 * connector settings, the environment and the denied skills. Nothing is stored between calls, so
 * the switches are read anew for each session that is asked about.
 */
import { type ConversationKind, PROJECT_TOOL_IDS, type ProjectToolId } from '@pelmoria/contract'
import { type AgentChildOptions, TODO_ENV } from '../agents'
import type { AppStore } from '../apps'
import type { Session } from '../sessions'
import {
  connectorsOffSettings,
  connectorsOn,
  projectMcpNames,
  readProjectTools,
  type ToolServer,
  userMcpNames,
} from '../tool-servers'
import { type AppServer, isOwn } from './app-servers'
import type { EngineCore } from './engine-core'
import type { EngineWorld } from './engine-world'

/** Tool servers by name, each made when an agent starts. */
export type ToolServers = Record<string, () => Promise<ToolServer>>

interface ToolServersDeps {
  core: Pick<EngineCore, 'settings'>
  world: Pick<EngineWorld, 'userClaudeJson'>
  servers: readonly AppServer[]
  apps: Pick<AppStore, 'deniedSkills'>
  /** What the application's plug-in brings. */
  harness(session: Session): Partial<AgentChildOptions>
}

/** Decides which tools the agent of a conversation gets. */
export const createToolServers = ({ core: { settings }, world, servers, apps, harness }: ToolServersDeps) => {
  // Ignores switches and provider: it tells whether a server for this tool exists for this kind at
  // all.
  const toolAvailable = (tool: ProjectToolId, kind: ConversationKind): boolean =>
    servers.some((server) => server.tool === tool && server.available(kind))

  /** Guests and checks have no switches. */
  const switchedOff = ({ kind, projectId }: Session): ProjectToolId[] => {
    if (!isOwn(kind)) return []
    const off = readProjectTools(settings, projectId)
    // Filtering the fixed list of ids keeps their order and ignores other keys in the stored
    // settings.
    return PROJECT_TOOL_IDS.filter((id) => off[id])
  }

  const appServersFor = (session: Session): AppServer[] => {
    const off = switchedOff(session)
    // A server without a tool id has no switch and cannot be turned off. One whose route is not
    // 'both' goes to Claude sessions alone.
    return servers.filter(
      ({ route, tool, available }) =>
        available(session.kind) &&
        (tool === undefined || !off.includes(tool)) &&
        (route === 'both' || session.providerId === 'claude'),
    )
  }

  /** The settings of an agent that does not get the person's own connectors; undefined where it does. */
  const withoutConnectors = ({ kind, projectId, cwd }: Session, own: string[]): object | undefined => {
    // A kind that is not isOwn also gets undefined, whatever the project's switch says.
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
    // Drops tools that this kind could not have anyway. With two tools switched off and one of
    // them unavailable, PELMORIA_TOOLS_OFF names just the other, followed by connectors if those
    // are off.
    const off: string[] = switchedOff(session).filter((tool) => toolAvailable(tool, session.kind))
    const { deniedSkills } = apps
    const plugin = harness(session)
    // The plug-in comes first, so mcpServers, settings and disallowedTools replace its values
    // whole when they are set, while env is merged name by name. Each server is wrapped in a
    // function and is not made until that is called.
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

  return { toolAvailable, appServersFor, childExtras }
}
