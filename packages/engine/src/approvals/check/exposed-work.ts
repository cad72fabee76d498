// Tells which calls may read text written by others, and which send nothing out. Such a text, like a mail, may tell an
// unwatched agent to send the person's data to its author.
import { connectorTool } from '@pelmoria/contract'
import type { OwnCall } from '../own-tools'
import { bashOnlyReads } from '../shell/shell-rules'
import { textField } from './tool-input'

/** Tools that send nothing out. Most are internal tools of the agent programs, and even mode "ask" lets them run. */
const HARMLESS =
  `CronCreate CronDelete CronList ScheduleWakeup EnterPlanMode EnterWorktree ExitWorktree Skill LSP ListAgents
  SubagentHandback ListMcpResourcesTool WaitForMcpServers`.split(/\s+/)

/** Whether the tool belongs to an added server. Its result may contain a mail, a chat or a document. */
const isAddedTool = (tool: string): boolean => tool.startsWith('mcp__') && !tool.startsWith('mcp__pelmoria-')

/** Whether the result of a call may contain text written by others. */
export const readsOthers = (tool: string, own: OwnCall | null): boolean =>
  own?.readsOthers ?? (isAddedTool(tool) || tool === 'ReadMcpResourceTool')

/**
 * Whether a call sends nothing out of the PC. Only for tools that are not ours. `runsInAsk` tells whether it would run
 * without asking in mode "ask", which decides about all tools that are not handled here.
 */
export const sendsNothing = (tool: string, input: unknown, runsInAsk: () => boolean): boolean => {
  if (tool === 'Bash') return bashOnlyReads(textField(input, 'command'))
  if (tool === 'WebFetch') return false
  // A call that names things by id stays within the service. A URL could point to anybody's server.
  if (isAddedTool(tool)) {
    return connectorTool(tool)?.effect === 'read' && !(JSON.stringify(input) ?? '').includes('://')
  }
  return HARMLESS.includes(tool) || runsInAsk()
}
