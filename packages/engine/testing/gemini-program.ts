import { createRequire } from 'node:module'
import { join } from 'node:path'

/** The script of the real `gemini` program, a development dependency. */
export const geminiProgram = (): string =>
  join(createRequire(import.meta.url).resolve('@google/gemini-cli/package.json'), '..', 'bundle', 'gemini.js')
