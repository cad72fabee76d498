import { connectorTool } from '@pelmoria/contract'
import { cut } from '../../core'
import { textField } from '../check/tool-input'
import type { OwnTools } from '../own-tools'
import { toolTarget } from './tool-target'
import { BUILT_IN } from './tool-texts'

/** Describes a tool call in one short line, for cards and for the steps shown in the chat. */
export const toolSummary =
  (ownTools: OwnTools) =>
  (tool: string, input: unknown): string => {
    const line = Object.hasOwn(BUILT_IN, tool) ? BUILT_IN[tool] : ownTools.find(tool, input)?.line
    return (typeof line === 'function' ? line(input) : line) ?? connectorLine(tool, input) ?? tool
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
