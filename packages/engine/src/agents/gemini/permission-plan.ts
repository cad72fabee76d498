import { readFileSync } from 'node:fs'
import { type Fields, fields, records, text } from '@pelmoria/contract'
import type { ToolCall } from '../command-call'
import { changedText } from './changed-text'
import { acpCall } from './mapped-call'
import { mcpOf } from './tool-call'

/** How to answer a permission request of the agent. */
type AcpPermissionPlan =
  /** Allow the call: the tool gateway asks the person itself. */
  | { kind: 'allow-gateway'; allowId: string }
  /** An id is missing if the agent does not offer that option. */
  | ({ kind: 'ask'; allowId?: string; rejectId?: string } & ToolCall)

export const acpPermission = (
  request: unknown,
  gatewayNames: readonly string[],
  folder: string,
): AcpPermissionPlan => {
  const { toolCall, options } = fields(request)
  const call = fields(toolCall)
  // Only options for this one call: the others would let later calls run without asking.
  const optionIdOf = (kind: string) => text(records(options).find((one) => one.kind === kind)?.optionId)
  const allowId = optionIdOf('allow_once')
  const server = mcpOf(call)?.server
  if (allowId && server && gatewayNames.includes(server)) return { kind: 'allow-gateway', allowId }
  const mapped = acpCall(call, folder)
  return {
    kind: 'ask',
    ...mapped,
    ...(mapped.tool === 'Edit' && { input: { ...mapped.input, ...changedText(call) } }),
    ...(mapped.tool === 'ExitPlanMode' && { input: { plan: planOf(call) } }),
    ...(allowId ? { allowId } : { alwaysAsk: true }),
    rejectId: optionIdOf('reject_once'),
  }
}

/** The text of the plan for the card. The program names only its file. */
const planOf = (call: Fields): string => {
  const title = text(call.title) ?? ''
  const [, file] = /^Requesting plan approval for: (.+[/\\]plans[/\\][^/\\]+\.md)$/s.exec(title) ?? []
  try {
    return file ? readFileSync(file, 'utf8') : title
  } catch {
    return title
  }
}
