import type { McpServerConfig } from '@anthropic-ai/claude-agent-sdk/core'
import { PROJECTS_SERVER, projectsMcpFor } from '../projects'

/** Tool servers by name. Each is made when an agent starts. */
export type ToolServers = Record<string, () => Promise<McpServerConfig>>

export interface ToolServerDeps {
  addProject: Parameters<typeof projectsMcpFor>[0]
}

/** What the agents of the person's own conversations may use of the application. */
export const ownToolServers = ({ addProject }: ToolServerDeps): ToolServers => ({
  [PROJECTS_SERVER]: () => projectsMcpFor(addProject),
})

export const makeServers = async (servers: ToolServers): Promise<Record<string, McpServerConfig>> =>
  Object.fromEntries(
    await Promise.all(Object.entries(servers).map(async ([name, make]) => [name, await make()] as const)),
  )
