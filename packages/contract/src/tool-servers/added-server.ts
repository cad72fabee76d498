/** A tool server that the person added to the Claude program. */
export interface AddedServer {
  name: string
  /** For all projects, or for one. */
  scope: 'user' | 'local'
  transport: 'http' | 'sse' | 'stdio' | 'other'
  /** Only of servers that are reached over the web. */
  url: string | null
}

/** How the Claude program begins the name of a connector that comes with the account. */
export const CLAUDE_AI = 'claude.ai '
