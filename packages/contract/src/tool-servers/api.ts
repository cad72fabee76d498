import type { AccountView } from '../agents/account'
import type { AddedServer } from './added-server'

type Account = Pick<AccountView, 'label' | 'emailMasked'>

interface AddedServers {
  /** Those for all projects come first, with no project. */
  servers: (AddedServer & { projectId: string | null })[]
  /** The assistant's account. */
  account: Account | null
}

/** The tool servers that the person added to the Claude program, and what the assistant reaches of them. */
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
  /** Signs in to a server on the web; waits until the person has done their part in the browser. */
  'mcp.login': (p: { name: string; projectId?: string }) => { ok: true }
  'zun.connections': (p: object) => {
    account: Account | null
    checkedAt: number | null
    /** Null until the assistant's agent has reported them. */
    servers: { name: string; status: string; tools: string[] }[] | null
    /** The servers have had time to connect. */
    settled: boolean
  }
}

export interface ToolServerEvents {
  'zun.connections': object
}
