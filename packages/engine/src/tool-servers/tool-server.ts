import type { McpSdkServerConfigWithInstance } from '@anthropic-ai/claude-agent-sdk/core'
import { wellFormed } from '@pelmoria/contract'
import { loadSdk } from '../agents'
import { errorText } from '../core'

/** A tool server in this process. It supports one connection, so each agent and each request gets a new one. */
export type ToolServer = McpSdkServerConfigWithInstance

/** A tool server that the Claude program starts as a child process. */
export interface CommandServer {
  type: 'stdio'
  command: string
  args: string[]
  env: Record<string, string>
}

/** Loads the libraries for tool servers on first use, since that takes too long for the application's start. */
const loadServerKit = async () => {
  const [{ createSdkMcpServer, tool }, { z }] = await Promise.all([loadSdk(), import('zod')])
  return { createSdkMcpServer, tool, z }
}

type ServerKit = Awaited<ReturnType<typeof loadServerKit>>
export type ToolKit = Pick<ServerKit, 'tool' | 'z'>
export type Tools = NonNullable<Parameters<ServerKit['createSdkMcpServer']>[0]['tools']>

/** A tool whose errors are answers too: their text is for the agent. */
const withErrorAnswers = (tool: Tools[number]): Tools[number] => ({
  ...tool,
  handler: (input, extra) =>
    tool.handler(input, extra).catch((error: unknown) => toolText(errorText(error), true)),
})

/** Creates one of our tool servers. The instructions are for the agents that use it. */
export const toolServer = async (
  name: string,
  instructions: string,
  toolsOf: (kit: ToolKit) => Tools,
): Promise<ToolServer> => {
  const { createSdkMcpServer, ...kit } = await loadServerKit()
  return createSdkMcpServer({
    name,
    version: '1.0.0',
    instructions,
    tools: toolsOf(kit).map(withErrorAnswers),
  })
}

/** A tool's result with one text. */
export const toolText = (text: string, failed = false) => ({
  content: [{ type: 'text' as const, text: wellFormed(text) }],
  ...(failed && { isError: true }),
})
