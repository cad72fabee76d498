import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { writePrivateFile } from '../../core'
import type { AgentEvent } from '../agent'
import type { Channel } from '../channel'

const quoted = (text: string): string => `'${text.replaceAll("'", String.raw`'\''`)}'`

/**
 * Gives the vault's key to the program, but not to its commands. The program (0.59 to 0.72) passes its environment to
 * every command of the agent, and a command that prints it would put the key into the conversation. BASH_ENV names a
 * file that bash runs first; it removes the key. On Windows the program uses PowerShell, which has no such file. There
 * only `hideLentKey` protects the transcript.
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
  // Bash does not read the file if it is the outermost shell, as in an application that was started from the desktop's
  // menu. With a SHLVL of 1 it is an inner shell.
  const SHLVL = process.env.SHLVL && process.env.SHLVL !== '0' ? process.env.SHLVL : '1'
  return { GEMINI_API_KEY: key, BASH_ENV: file, SHLVL }
}

/** Replaces the key in all events, so that the conversation never shows it. */
export const hideLentKey = (events: Pick<Channel<AgentEvent>, 'push'>, key: string): void => {
  const written = JSON.stringify(key).slice(1, -1)
  const push = events.push.bind(events)
  events.push = (event) => {
    const json = JSON.stringify(event)
    push(json.includes(written) ? JSON.parse(json.replaceAll(written, '[비밀:GEMINI_API_KEY]')) : event)
  }
}
