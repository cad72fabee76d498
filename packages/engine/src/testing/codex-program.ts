/*
 * Locates the installed Codex command relative to this module, not the working directory, and
 * throws an install hint if it is absent.
 */
import { existsSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

/** The real Codex program, a development dependency. */
export const codexProgram = (): string => {
  const program = fileURLToPath(new URL('../../../../node_modules/.bin/codex', import.meta.url))
  if (!existsSync(program)) throw new Error('The Codex program is not installed: run "npm install".')
  return program
}
