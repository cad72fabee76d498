import { connectorTool, fields } from '@pelmoria/contract'
import { bashStillAsks } from '../shell/bash-still-asks'
import { writesControlFile } from './guarded-files'
import type { SecretPaths } from './secret-paths'
import { textField, writtenPath } from './tool-input'
import { SHELL_TOOLS, WRITE_TOOLS } from './tool-names'

/**
 * Whether a call needs consent even in mode "auto", because it destroys, sends something out or acts beyond the
 * conversation.
 */
export const stillAsks = (
  tool: string,
  input: unknown,
  { cwd, secrets }: { cwd: string; secrets: SecretPaths },
): boolean => {
  if (writesControlFile(tool, input, { cwd, secrets })) return true
  if (SHELL_TOOLS.includes(tool)) {
    const command = textField(input, 'command')
    // PowerShell has other slashes, and needs no blanks around braces.
    return bashStillAsks(
      tool === 'PowerShell' ? command.replaceAll('\\', '/').replace(/[{}]/g, ' $& ') : command,
    )
  }
  if (WRITE_TOOLS.includes(tool)) return secrets.isSensitive(cwd, writtenPath(input))
  if (tool === 'RemoteTrigger') return true // schedules work for an agent in the cloud
  if (tool === 'ExitWorktree') return fields(input).discard_changes === true
  const effect = connectorTool(tool)?.effect
  return effect === 'send' || effect === 'delete'
}
