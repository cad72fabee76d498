import { connectorTool } from '@pelmoria/contract'
import { cut } from '../../core'
import { desktopCommand, desktopReads } from '../check/desktop-commands'
import { textField } from '../check/tool-input'
import { toolTarget } from './tool-target'
import { desktopLine, TOOL_LINES } from './tool-texts'

/** A tool call in one short line, for cards and for the steps shown in the chat. */
export const toolSummary = (tool: string, input: unknown): string => {
  const command = desktopCommand(tool)
  if (command !== null) {
    const target = ['app', 'ref_id', 'window_id', 'xy'].map((field) => textField(input, field)).find(Boolean)
    return desktopLine(desktopReads(tool, input), command.replaceAll('_', ' '), cut(target ?? '', 60))
  }
  return TOOL_LINES.get(tool)?.(input) ?? connectorLine(tool, input) ?? tool
}

const connectorLine = (tool: string, input: unknown): string | null => {
  const connector = connectorTool(tool)
  if (!connector) return null
  const { service, action, object } = connector
  const target = toolTarget(input)
  return [
    service,
    object ? `${object} ${action}` : action,
    cut(textField(input, 'account').trim(), 40),
    target && `"${target}"`,
  ]
    .filter(Boolean)
    .join(' · ')
}
