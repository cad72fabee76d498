// What others wrote, such as a mail, may tell an agent that nobody watches to send the person's data to them.
import { connectorTool } from '@pelmoria/contract'
import type { OwnCall } from '../own-tools'
import { bashOnlyLooks } from '../shell/shell-rules'
import { textField } from './tool-input'

/** Most are the agent program's own, which the mode that asks most leaves to it. */
const HARMLESS =
  `CronCreate CronDelete CronList ScheduleWakeup EnterPlanMode EnterWorktree ExitWorktree Skill LSP ListAgents
  SubagentHandback ListMcpResourcesTool WaitForMcpServers`.split(/\s+/)

/** Of the servers that are not ours nobody knows whether they answer with a mail, a chat or a document. */
const isOutside = (tool: string): boolean => tool.startsWith('mcp__') && !tool.startsWith('mcp__pelmoria-')

/** Whether the answer to a call may hold what others wrote. */
export const readsOthers = (tool: string, own: OwnCall | null): boolean =>
  own?.readsOthers ?? (isOutside(tool) || tool === 'ReadMcpResourceTool')

/**
 * Whether a call of a tool that is not ours sends nothing out of the PC. `runsInAsk` tells whether it would run in the mode that asks most; what that
 * leaves open is decided here.
 */
export const staysHere = (tool: string, input: unknown, runsInAsk: () => boolean): boolean => {
  if (tool === 'Bash') return bashOnlyLooks(textField(input, 'command'))
  if (tool === 'WebFetch') return false
  // A service is asked for its own things by name or id; an address could be anybody's.
  if (isOutside(tool)) {
    return connectorTool(tool)?.effect === 'read' && !(JSON.stringify(input) ?? '').includes('://')
  }
  return HARMLESS.includes(tool) || runsInAsk()
}
