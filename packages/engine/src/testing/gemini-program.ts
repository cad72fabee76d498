import { existsSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

/** The script of the real `gemini` program, a development dependency. */
export const geminiProgram = (): string => {
  const script = fileURLToPath(
    new URL('../../../../node_modules/@google/gemini-cli/bundle/gemini.js', import.meta.url),
  )
  if (!existsSync(script)) throw new Error('The gemini program is not installed: run "npm install".')
  return script
}
