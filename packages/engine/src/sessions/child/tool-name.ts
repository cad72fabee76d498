/** The name by which a Claude agent calls a tool of one of its servers. */
export const fullToolName = (server: string, tool: string): string =>
  `mcp__${server.replace(/[^A-Za-z0-9_-]/g, '_')}__${tool}`
