import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { writePrivateFile } from '../../core'
import type { AgentEvent } from '../agent'
import type { Channel } from '../channel'

const quoted = (text: string): string => `'${text.replaceAll("'", String.raw`'\''`)}'`

/**
 * The vault's key for the program alone. The program (0.59 to 0.72) hands its environment on to every command that the
 * agent runs, and one that prints it would put the key into the conversation. Its shell reads this file first. PowerShell,
 * which the program uses on Windows, reads none, so `hideLentKey` keeps the key out of the transcript at least.
 */
export const lentKeyEnv = (
  key: string,
  dataDir: string,
  own = process.env.BASH_ENV,
): Record<string, string> => {
  const file = join(dataDir, 'gemini-shell.sh')
  const lines = own
    ? `export BASH_ENV=${quoted(own)}\n[ ! -r "$BASH_ENV" ] || . "$BASH_ENV"\n`
    : 'unset BASH_ENV\n'
  const text = `unset GEMINI_API_KEY\n${lines}`
  if (!existsSync(file) || readFileSync(file, 'utf8') !== text) writePrivateFile(file, text)
  // As the outermost shell, which it is in an application started from the desktop's menu, bash would not read the file.
  const SHLVL = process.env.SHLVL && process.env.SHLVL !== '0' ? process.env.SHLVL : '1'
  return { GEMINI_API_KEY: key, BASH_ENV: file, SHLVL }
}

/** Whatever the agent finds out, the conversation never shows the key. */
export const hideLentKey = (events: Pick<Channel<AgentEvent>, 'push'>, key: string): void => {
  const written = JSON.stringify(key).slice(1, -1)
  const push = events.push.bind(events)
  events.push = (event) => {
    const json = JSON.stringify(event)
    push(json.includes(written) ? JSON.parse(json.replaceAll(written, '[비밀:GEMINI_API_KEY]')) : event)
  }
}
