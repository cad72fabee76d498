import type { AccountView } from '../agents/account'
import type { AddedServer } from './added-server'

type Account = Pick<AccountView, 'label' | 'emailMasked'>

interface AddedServers {
  /** Servers for all projects come first; their `projectId` is null. */
  servers: (AddedServer & { projectId: string | null })[]
  /** The assistant's Claude account. */
  account: Account | null
}

/** The tool servers that the person added to the Claude program, and those that the assistant can use. */
export interface ToolServerMethods {
  'mcp.list': (p: object) => AddedServers
  'mcp.add': (p: {
    name: string
    url: string
    transport: string
    scope: string
    projectId?: string
  }) => AddedServers
  'mcp.remove': (p: { name: string; scope: string; projectId?: string }) => AddedServers
  /** Signs in to a server on the web; resolves when the person has finished in the browser. */
  'mcp.login': (p: { name: string; projectId?: string }) => { ok: true }
  'zun.connections': (p: object) => {
    account: Account | null
    checkedAt: number | null
    /** Null until the assistant's agent has reported its servers. */
    servers: { name: string; status: string; tools: string[] }[] | null
    /** The servers have had enough time to connect. */
    settled: boolean
  }
}

export interface ToolServerEvents {
  'zun.connections': object
}
