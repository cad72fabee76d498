import { type Fields, fields, isRecord, parseJson, records, text } from '@pelmoria/contract'

// Readers for the program's description of one tool call. A field of the wrong type counts as missing.

/** The tool server and tool of a call. */
interface ServerTool {
  server: string
  tool: string
}

/**
 * The tool server and the tool that are called, or null. Tools can influence the title but not the call's id, so both
 * must match.
 */
export const mcpOf = (call: Fields): ServerTool | null => {
  if (call.kind !== 'other') return null
  // Only permission requests of version 0.72 have these fields.
  const { server_name, tool_name } = fields(fields(fields(call._meta)['gemini-cli']).mcp)
  const [server, tool] = [text(server_name), text(tool_name)]
  if (server && tool) return { server, tool }
  return namedInTitle(text(call.title) ?? '', text(call.toolCallId) ?? '')
}

const namedInTitle = (title: string, id: string): ServerTool | null => {
  // Up to 0.61 the title is "show_ui (pelmoria-ui MCP Server)", and the id begins with "mcp_pelmoria-ui_".
  const [, named, server] = /^(.+) \(([^()]+) MCP Server\)$/s.exec(title) ?? []
  if (named && server) return id.startsWith(`mcp_${server}_`) ? { server, tool: named } : null
  // Version 0.72 sends the title "show_ui(title: Hello)". Only the id names the server: "mcp_pelmoria-ui_show_ui__…".
  const [tool = ''] = title.split('(', 1)
  const end = id.indexOf(`_${tool}__`)
  return tool && id.startsWith('mcp_') && end > 4 ? { server: id.slice(4, end), tool } : null
}

export const firstContentText = (call: Fields): string =>
  text(fields(records(call.content)[0]?.content).text) ?? ''

/** The arguments of a call to a tool server. */
export const mcpArgs = (call: Fields): Fields => {
  // `gemini` sends no `rawInput` for these calls, only the arguments as JSON text.
  return isRecord(call.rawInput) ? call.rawInput : fields(parseJson(firstContentText(call)))
}

/** The files of a call. `partial`: the call has further files without a path. */
export const pathsOf = (call: Fields): { paths: string[]; partial: boolean } => {
  const diffs = records(call.content).filter(({ type }) => type === 'diff')
  const named = [...records(call.locations), ...diffs].map(({ path }) => text(path))
  const paths = [...new Set(named)].filter((path) => path !== undefined)
  return { paths, partial: named.includes(undefined) }
}

/** The command of a call. `whole` is false if only the title shows it and may be shortened. */
export const commandOf = (call: Fields): { command: unknown; whole: boolean } => {
  const { command } = fields(call.rawInput)
  if (command) return { command, whole: true }
  const title = text(call.title)
  return { command: title, whole: !/[\r\n]|(…|\.\.\.)\s*$/.test(title ?? '') }
}

const comparablePath = (path: string, platform: NodeJS.Platform): string => {
  const plain = path.replaceAll('\\', '/')
  return platform === 'win32' ? plain.toLowerCase() : plain
}

/** Whether the program states that the command runs in exactly this folder. */
export const runsIn = (folder: string, call: Fields, platform = process.platform): boolean => {
  const told = comparablePath(firstContentText(call), platform)
  const start = `[current working directory ${comparablePath(folder, platform).replace(/\/+$/, '')}`
  return told.startsWith(start) && /^\/*\]/.test(told.slice(start.length))
}

/** The folder that the agent chose for a command instead of the working folder. */
export const chosenFolder = (call: Fields): string | undefined =>
  /^\[in (.+)\]/s.exec(firstContentText(call))?.[1]
