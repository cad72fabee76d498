import { connectorTool, fields } from '@pelmoria/contract'
import { APPROVAL_COPY } from './texts'

const SHELL_TOOLS = ['Bash', 'PowerShell', 'Monitor']
const FILE_TOOLS = ['Write', 'Edit', 'MultiEdit', 'NotebookEdit', 'Read']

/** The command or the file path of a well-known tool's call, with its caption. */
export const plainInput = (tool: string, input: unknown): { caption: string; text: string } | null => {
  const { command, file_path, notebook_path } = fields(input)
  if (SHELL_TOOLS.includes(tool) && typeof command === 'string')
    return { caption: APPROVAL_COPY.inputCommand, text: command }
  if (!FILE_TOOLS.includes(tool)) return null
  const path = typeof file_path === 'string' ? file_path : notebook_path
  return typeof path === 'string' ? { caption: APPROVAL_COPY.inputFile, text: path } : null
}

export const teamMessage = (input: unknown): { to: string; message: string } | null => {
  const { to, message } = fields(input)
  return typeof to === 'string' && typeof message === 'string' ? { to, message } : null
}

/** The text of the mail that the call sends or drafts, whichever service it uses. */
export const mailBody = (tool: string, input: unknown): string | null => {
  const { body } = fields(input)
  const writes = connectorTool(tool)?.object?.endsWith('메일')
  return writes && typeof body === 'string' && body.trim() ? body : null
}

export const pretty = (value: unknown) => JSON.stringify(value, null, 2)
