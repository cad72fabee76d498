import { fields, text } from '@pelmoria/contract'
import { composed } from '../../core'
import { commandCall, type ToolCall } from '../command-call'
import { type FileEntry, fileCall, requestFiles } from './file-changes'
import { CODEX_NOTE } from './texts'

/** How to answer a request of Codex: ask the person, decline it with a note for them, or return an error. */
type ApprovalPlan = { kind: 'ask'; calls: ToolCall[] } | { kind: 'decline'; note: string } | { kind: 'error' }

type PathsOf = (itemId: string) => FileEntry[] | undefined

export const codexApproval = (
  method: string,
  params: unknown,
  paths: PathsOf,
  folder: string,
): ApprovalPlan => {
  const request = fields(params)
  switch (method) {
    case 'item/commandExecution/requestApproval':
    case 'execCommandApproval': {
      const call = commandCall(request.command, request.commandActions)
      if (!call) return { kind: 'error' }
      // The agent may choose another folder, where the command changes other files.
      const cwd = text(request.cwd) ?? folder
      const isElsewhere = composed(cwd) !== composed(folder)
      return { kind: 'ask', calls: [isElsewhere ? { ...call, input: { ...call.input, cwd } } : call] }
    }
    case 'item/fileChange/requestApproval':
    case 'applyPatchApproval':
      return { kind: 'ask', calls: fileCalls(request, paths) }
    case 'item/permissions/requestApproval':
      return { kind: 'decline', note: CODEX_NOTE.permissions }
    case 'mcpServer/elicitation/request':
    case 'item/tool/requestUserInput':
      return { kind: 'decline', note: CODEX_NOTE.question }
    default:
      return { kind: 'error' }
  }
}

const fileCalls = (request: Record<string, unknown>, paths: PathsOf): ToolCall[] => {
  const listed = requestFiles(request.fileChanges)
  const itemId = text(request.itemId) ?? text(request.callId)
  const files = listed.length ? listed : (itemId && paths(itemId)) || []
  const root = text(request.grantRoot) ?? text(request.grant_root)
  const calls = files.map(fileCall)
  // The rules cannot judge a whole folder or unnamed files, so the person is asked.
  if (!root && calls.length) return calls
  const whole: ToolCall = { tool: 'Edit', input: root ? { file_path: root } : {} }
  return [whole, ...calls].map((call) => ({ ...call, alwaysAsk: true }))
}
