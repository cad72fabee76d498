import type { ApprovalMode } from '@pelmoria/contract'
import { controlFileTest } from './control-files'
import type { SecretPaths } from './secret-paths'
import { ShellPaths } from './shell-paths'
import { writtenPath } from './tool-input'
import { SHELL_TOOLS, WRITE_TOOLS } from './tool-names'

interface Place {
  cwd: string
  secrets: SecretPaths
}

/**
 * Whether a call would read a key. In mode "ask" this includes commands whose text does not tell which files they read.
 */
export const readsSecret = (
  tool: string,
  input: unknown,
  { cwd, secrets }: Place,
  mode: ApprovalMode,
): boolean => {
  if (!SHELL_TOOLS.includes(tool)) return secrets.readsSecret(tool, input, cwd)
  const shell = new ShellPaths(tool, input, cwd, secrets)
  return shell.readsSecret() || (mode === 'ask' && shell.unclear)
}

/** Whether a call would print a secret that the person has just copied from the vault. */
export const printsCopiedSecret = (tool: string, input: unknown, { cwd, secrets }: Place): boolean =>
  SHELL_TOOLS.includes(tool) &&
  secrets.onClipboard() &&
  new ShellPaths(tool, input, cwd, secrets).printsClipboard()

/** Whether a call would change what git or an agent program runs without asking. */
export const writesControlFile = (tool: string, input: unknown, { cwd, secrets }: Place): boolean => {
  if (SHELL_TOOLS.includes(tool)) return new ShellPaths(tool, input, cwd, secrets).writesControlFile()
  return WRITE_TOOLS.includes(tool) && controlFileTest(secrets.paths, cwd)(writtenPath(input))
}
