import type { McpSdkServerConfigWithInstance } from '@anthropic-ai/claude-agent-sdk/core'
import { loadKit } from '../agents'

/** A tool server within this process. It holds one connection, so each agent and each request gets a new one. */
export type ToolServer = McpSdkServerConfigWithInstance

/** What tool servers are made with. It takes too long to load for a start in which no agent may be needed. */
export const loadServerKit = async () => {
  const [{ createSdkMcpServer, tool }, { z }] = await Promise.all([loadKit(), import('zod')])
  return { createSdkMcpServer, tool, z }
}

/** What a tool answers. */
export const toolText = (text: string, failed = false) => ({
  content: [{ type: 'text' as const, text }],
  ...(failed && { isError: true }),
})
