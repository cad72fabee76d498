import { connectorTool, fields } from '@pelmoria/contract'
import { bashStillAsks } from '../shell/bash-still-asks'
import { writesControlFile } from './guarded-files'
import type { SecretPaths } from './secret-paths'
import { textField, writtenPath } from './tool-input'
import { SHELL_TOOLS, WRITE_TOOLS } from './tool-names'

/** The calls that ask even in mode "auto": they destroy, send something out or act beyond the conversation. */
export const stillAsks = (
  tool: string,
  input: unknown,
  { cwd, secrets }: { cwd: string; secrets: SecretPaths },
): boolean => {
  if (writesControlFile(tool, input, { cwd, secrets })) return true
  if (SHELL_TOOLS.includes(tool)) return bashStillAsks(textField(input, 'command'))
  if (WRITE_TOOLS.includes(tool)) return secrets.isSensitive(cwd, writtenPath(input))
  if (tool === 'RemoteTrigger') return true // plans work for an agent in the cloud
  if (tool === 'ExitWorktree') return fields(input).discard_changes === true
  const effect = connectorTool(tool)?.effect
  return effect === 'send' || effect === 'delete'
}
