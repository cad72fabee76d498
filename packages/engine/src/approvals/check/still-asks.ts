import { connectorTool, fields } from '@pelmoria/contract'
import { bashStillAsks } from '../shell/bash-still-asks'
import { desktopCommand, desktopReads } from './desktop-commands'
import { writesControlFile } from './guarded-files'
import { hasAttachments } from './mail-attachments'
import type { SecretPaths } from './secret-paths'
import { textField, writtenPath } from './tool-input'
import {
  AUTOMATION_CHANGES,
  BROWSER_ACT_TOOLS,
  COORDINATOR_SENDS,
  DRAFT_MAIL,
  GOOGLE_UPLOAD,
  ROOM_ATTACH,
  ROOM_FILE_GET,
  ROOM_POST,
  SHELL_TOOLS,
  TEAM_SEND,
  TERMINAL_TOOLS,
  WRITE_TOOLS,
} from './tool-names'

const ALWAYS = [
  ...AUTOMATION_CHANGES,
  ...BROWSER_ACT_TOOLS,
  ...TERMINAL_TOOLS,
  TEAM_SEND,
  ROOM_POST,
  ROOM_FILE_GET,
  ROOM_ATTACH,
  GOOGLE_UPLOAD,
  'RemoteTrigger', // plans work for an agent in the cloud
]

/** The calls that ask even in mode "auto": they destroy, send something out or act beyond the conversation. */
export const stillAsks = (
  tool: string,
  input: unknown,
  { cwd, secrets }: { cwd: string; secrets: SecretPaths },
): boolean => {
  if (writesControlFile(tool, input, { cwd, secrets })) return true
  if (SHELL_TOOLS.includes(tool)) return bashStillAsks(textField(input, 'command'))
  if (WRITE_TOOLS.includes(tool)) return secrets.isSensitive(cwd, writtenPath(input))
  if (ALWAYS.includes(tool)) return true
  if (tool === 'ExitWorktree') return fields(input).discard_changes === true
  if (COORDINATOR_SENDS.includes(tool)) return false
  if (tool === DRAFT_MAIL && hasAttachments(tool, input)) return true
  if (desktopCommand(tool) !== null) return !desktopReads(tool, input)
  const effect = connectorTool(tool)?.effect
  return effect === 'send' || effect === 'delete'
}
