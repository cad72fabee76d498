// What others wrote, such as a mail, may tell an agent that nobody watches to send the person's data to them.
import { connectorTool } from '@pelmoria/contract'
import { bashOnlyLooks } from '../shell/shell-rules'
import { textField } from './tool-input'
import { CHECK_INBOX, IMAGE_RUN, ROOM_FILE_GET, SHOW_UI } from './tool-names'

/** Most are the agent program's own, which the mode that asks most leaves to it. */
const HARMLESS =
  `CronCreate CronDelete CronList ScheduleWakeup EnterPlanMode EnterWorktree ExitWorktree Skill LSP ListAgents
  SubagentHandback ListMcpResourcesTool WaitForMcpServers mcp__pelmoria-tax__tax_state`.split(/\s+/)

/** They run unasked in every mode otherwise. A card may load pictures from any address. */
const SENDING = ['WebFetch', IMAGE_RUN, SHOW_UI]

/** Of the servers that are not ours nobody knows whether they answer with a mail, a chat or a document. */
const isOutside = (tool: string): boolean => tool.startsWith('mcp__') && !tool.startsWith('mcp__pelmoria-')

/** Whether the answer to a call may hold what others wrote. */
export const readsOthers = (tool: string): boolean =>
  isOutside(tool) || tool === CHECK_INBOX || tool === ROOM_FILE_GET || tool === 'ReadMcpResourceTool'

/**
 * Whether a call sends nothing out of the PC. `runsInAsk` tells whether it would run in the mode that asks most; what that
 * leaves open is decided here.
 */
export const staysHere = (tool: string, input: unknown, runsInAsk: () => boolean): boolean => {
  if (tool === 'Bash') return bashOnlyLooks(textField(input, 'command'))
  if (SENDING.includes(tool)) return false
  // A service is asked for its own things by name or id; an address could be anybody's.
  if (isOutside(tool)) {
    return connectorTool(tool)?.effect === 'read' && !(JSON.stringify(input) ?? '').includes('://')
  }
  return HARMLESS.includes(tool) || runsInAsk()
}
