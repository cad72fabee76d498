import { createRequire } from 'node:module'
import { join } from 'node:path'

/** The real Codex program, a development dependency. */
export const codexProgram = (): string =>
  join(createRequire(import.meta.url).resolve('@openai/codex/package.json'), '..', 'bin', 'codex.js')
