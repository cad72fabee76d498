import { type Fields, fields, text } from '@pelmoria/contract'
import { commandCall, type ToolCall } from '../command-call'
import { pathRules } from '../search-path'
import { chosenFolder, commandOf, mcpArgs, mcpOf, pathsOf, runsIn } from './tool-call'

/**
 * A call that works on files. The rules can only judge a call with exactly one named file, so the person is asked about
 * any other.
 */
const fileCall = (tool: string, call: Fields, alwaysAsk = false): ToolCall => {
  const { paths, partial } = pathsOf(call)
  const [file_path] = paths
  if (paths.length === 1 && !partial && !alwaysAsk) return { tool, input: { file_path } }
  return { tool, input: file_path ? { file_path, paths } : {}, alwaysAsk: true }
}

const fetchCall = (call: Fields): ToolCall => {
  const inTitle = text(call.title)?.match(/https?:\/\/[^\s"'<>)]+/g) ?? []
  const urls = [...new Set([text(fields(call.rawInput).url), ...inTitle])].filter((url) => url !== undefined)
  const [url] = urls
  return {
    tool: 'WebFetch',
    input: url ? { url, ...(urls.length > 1 && { urls }) } : {},
    alwaysAsk: true,
  }
}

const searchCall = (call: Fields): ToolCall => {
  const { pattern, query } = fields(call.rawInput)
  const [, webQuery] = /^Searching the web for: "(.*)"$/s.exec(text(call.title) ?? '') ?? []
  if (webQuery !== undefined && text(call.toolCallId)?.startsWith('google_web_search__'))
    return { tool: 'WebSearch', input: { query: webQuery }, alwaysAsk: true }
  return {
    tool: 'Grep',
    input: { pattern: text(pattern) ?? text(query) ?? text(call.title) ?? '' },
    alwaysAsk: true,
  }
}

/** Tools that other agents have too. The cards know them by these names; the program's own titles are English. */
const SHARED_TOOLS: Record<string, string> = {
  enter_plan_mode: 'EnterPlanMode',
  exit_plan_mode: 'ExitPlanMode',
  write_todos: 'TaskUpdate',
}

/** The call with the names that the conversation's rules and cards use; null if there is no such name. */
export const callOf = (call: Fields): ToolCall | null => {
  const mcp = mcpOf(call)
  if (mcp) return { tool: `mcp__${mcp.server}__${mcp.tool}`, input: mcpArgs(call) }
  const shared = SHARED_TOOLS[text(call.toolCallId)?.split('__', 1)[0] ?? '']
  if (shared) return { tool: shared, input: {}, alwaysAsk: true }
  switch (call.kind) {
    case 'execute':
      return commandCall(commandOf(call).command, []) ?? null
    case 'edit':
      return fileCall('Edit', call)
    case 'delete':
    case 'move':
      return fileCall('Edit', call, true)
    case 'read':
      return fileCall('Read', call, true)
    case 'fetch':
      return fetchCall(call)
    case 'search':
      return searchCall(call)
    default:
      return null
  }
}

/** PowerShell may read any other character differently from a POSIX shell, such as the backslashes of a path. */
const PLAIN_COMMAND = /^[\p{L}\p{N}_ ./:=,-]*$/u

/** On Windows the program runs commands in PowerShell. */
const asPowerShell = (call: ToolCall, platform: NodeJS.Platform): ToolCall =>
  platform === 'win32' && call.tool === 'Bash' && !PLAIN_COMMAND.test(text(call.input.command) ?? '')
    ? { ...call, tool: 'PowerShell' }
    : call

/**
 * Converts a call for the permission check. A call that `callOf` does not know becomes "AcpTool". With `alwaysAsk` only
 * the person may allow it, not the rules.
 */
export const acpCall = (call: Fields, folder: string, platform = process.platform): ToolCall => {
  const named = callOf(call)
  if (!named) {
    const input = { kind: text(call.kind) ?? '', title: text(call.title) ?? '' }
    return { tool: 'AcpTool', input, alwaysAsk: true }
  }
  const mapped = asPowerShell(named, platform)
  const chosen = call.kind === 'execute' && chosenFolder(call)
  if (chosen) {
    const cwd = pathRules(platform).resolve(folder, chosen.replace(/\] \(.*/s, '')) // a description may follow
    return { ...mapped, input: { ...mapped.input, cwd }, alwaysAsk: true }
  }
  const unclear =
    call.kind === 'execute'
      ? !(runsIn(folder, call, platform) && commandOf(call).whole)
      : imitatesOurServer(call)
  return unclear ? { ...mapped, alwaysAsk: true } : mapped
}

/**
 * Whether the server's name imitates one of the application's. `acpPermission` has already handled calls to our own
 * servers.
 */
const imitatesOurServer = (call: Fields): boolean => /^pelmoria/i.test(mcpOf(call)?.server ?? '')
