/** A tool server that the person added to the Claude program. */
export interface AddedServer {
  name: string
  /** "user": for all projects. "local": for one project. */
  scope: 'user' | 'local'
  transport: 'http' | 'sse' | 'stdio' | 'other'
  /** Null for a server that is not reached over the web. */
  url: string | null
}

/** Prefix that the Claude program gives to connectors of the person's Claude account. */
export const CLAUDE_AI = 'claude.ai '
