/** A tool server that the person added to the Claude program. */
export interface AddedServer {
  name: string
  /** For all projects, or for one. */
  scope: 'user' | 'local'
  transport: 'http' | 'sse' | 'stdio' | 'other'
  /** Only of servers that are reached over the web. */
  url: string | null
}
