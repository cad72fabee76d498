import { type Fields, records, text, texts } from '@pelmoria/contract'

/** A tool call with the names that the conversation's rules and cards use. */
export interface ToolCall {
  tool: string
  input: Fields
  /** Ask the person even if the rules would allow the call. */
  alwaysAsk?: true
}

const SHELL_CHARACTERS = /[\s"'\\$`&|;<>()*?{}[\]~#!]/

const shellWord = (word: string): string =>
  word !== '' && !SHELL_CHARACTERS.test(word) ? word : `'${word.replaceAll("'", `'\\''`)}'`

const commandText = (command: unknown): string | undefined =>
  Array.isArray(command) ? text(texts(command).map(shellWord).join(' ')) : text(command)

/** The name of the program at the start of a command line. */
const programName = (command: string): string => {
  const [, ...words] = /^\s*(?:"([^"]*)"|'([^']*)'|(\S+))/.exec(command) ?? []
  const program = words.find((word) => word !== undefined) ?? ''
  return program
    .replace(/^.*[/\\]/s, '')
    .toLowerCase()
    .replace(/\.exe$/, '')
}

/** The script in a PowerShell command line; undefined if it is encoded. */
const powershellScript = (command: string): string | undefined => {
  if (/\s-(e|enc|encodedcommand)\s/i.test(command)) return undefined
  const script = /\s-(?:command|c)\s+(.*)$/is.exec(command)?.[1]?.trim()
  return text(script?.replace(/^(["'])(.*)\1$/s, '$2').trim())
}

/**
 * The tool call for a shell command. `actions` is the agent program's own analysis of it. Undefined without a command.
 */
export const commandCall = (command: unknown, actions: unknown): ToolCall | undefined => {
  const line = commandText(command)
  if (!line) return undefined
  const program = programName(line)
  // The approval rules do not know the syntax of cmd, so none of them may allow the command.
  if (program === 'cmd') return { tool: 'PowerShell', input: { command: line }, alwaysAsk: true }
  if (program !== 'powershell' && program !== 'pwsh') return { tool: 'Bash', input: { command: line } }

  // Use the script without the call of PowerShell only if the agent program's analysis of the command line and ours
  // agree on it.
  const [action, ...more] = records(actions)
  const script = more.length ? undefined : text(action?.command)
  const isAgreed = script !== undefined && script.trim() === powershellScript(line)
  return { tool: 'PowerShell', input: { command: isAgreed ? script : line } }
}
