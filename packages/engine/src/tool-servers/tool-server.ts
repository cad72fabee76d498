import type { McpSdkServerConfigWithInstance } from '@anthropic-ai/claude-agent-sdk/core'
import { wellFormed } from '@pelmoria/contract'
import { loadKit } from '../agents'

/** A tool server within this process. It holds one connection, so each agent and each request gets a new one. */
export type ToolServer = McpSdkServerConfigWithInstance

/** A tool server that the Claude program starts as a child of its own. */
export interface CommandServer {
  type: 'stdio'
  command: string
  args: string[]
  env: Record<string, string>
}

/** What tool servers are made with. It takes too long to load for a start in which no agent may be needed. */
const loadServerKit = async () => {
  const [{ createSdkMcpServer, tool }, { z }] = await Promise.all([loadKit(), import('zod')])
  return { createSdkMcpServer, tool, z }
}

type ServerKit = Awaited<ReturnType<typeof loadServerKit>>
export type ToolKit = Pick<ServerKit, 'tool' | 'z'>
export type Tools = NonNullable<Parameters<ServerKit['createSdkMcpServer']>[0]['tools']>

/** Makes one of the application's own tool servers. The instructions are for the agents that get it. */
export const toolServer = async (
  name: string,
  instructions: string,
  toolsOf: (kit: ToolKit) => Tools,
): Promise<ToolServer> => {
  const { createSdkMcpServer, ...kit } = await loadServerKit()
  return createSdkMcpServer({ name, version: '1.0.0', instructions, tools: toolsOf(kit) })
}

/** What a tool answers. */
export const toolText = (text: string, failed = false) => ({
  content: [{ type: 'text' as const, text: wellFormed(text) }],
  ...(failed && { isError: true }),
})
