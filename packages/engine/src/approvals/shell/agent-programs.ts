import { type Command, exactCommands, type Word } from './read-commands'

/** The decision about a shell call that starts another agent program. */
export interface ProgramVerdict {
  decision: 'auto' | 'ask'
  /** After the person has allowed one call of this kind, the others run for the rest of the conversation. */
  kind?: 'codex-write' | 'gemini-call'
}

const GEMINI_FREE = ['--dry-run', '--help', '-h', '--usage', '--version']

const CODEX_VALUE_FLAGS = ['-s', '--sandbox', '-C', '--cd', '-c', '--config', '-m', '--model']
const CODEX_BARE_FLAGS = ['--json', '--skip-git-repo-check', '--last']

const isCodex = (word: string) => /(?:^|[\\/])codex(?:\.exe|\.cmd)?$/i.test(word)
const isExec = (word: string) => word === 'exec' || word === 'e'
const isGemini = (word: string) => /(?:^|[\\/])gemini-api$/.test(word)

/**
 * Whether the program receives exactly this text. The one variable that is allowed is set by the application itself.
 */
const hasKnownText = ({ parts }: Word): boolean =>
  parts.every(
    (part) =>
      part.kind === 'text' ||
      (part.kind === 'variable' && !part.splits && part.name === 'PELMORIA_BROWSER_MCP_URL'),
  )

/** The words of a single command. Null if there are several commands, or a word that only the shell can expand. */
export const simpleWords = (line: string): string[] | null => {
  const [{ words } = { words: [] }, ...more] = exactCommands(line) ?? []
  return words.length > 0 && more.length === 0 && words.every(hasKnownText)
    ? words.map(({ text }) => text)
    : null
}

/** Decides about a command that runs Codex or the Gemini API. Null leaves the decision to the other shell rules. */
export const agentProgramVerdict = (words: readonly string[]): ProgramVerdict | null => {
  const [program, second = '', ...args] = words
  if (program === 'gemini-api') {
    // Words after "--" are not options.
    const options = args.includes('--') ? args.slice(0, args.indexOf('--')) : args
    const free = second === 'whoami' || [second, ...options].some((word) => GEMINI_FREE.includes(word))
    return free ? { decision: 'auto' } : { decision: 'ask', kind: 'gemini-call' }
  }
  if (program === 'codex' && isExec(second)) {
    const access = codexAccess(args)
    if (access === 'unsafe') return { decision: 'ask' }
    return access === 'read' ? { decision: 'auto' } : { decision: 'ask', kind: 'codex-write' }
  }
  return null
}

/** Whether the command runs Codex or the Gemini API, directly or through another program. */
export const runsAgentProgram = (command: Command): boolean => {
  const words = command.words.map(({ text }) => text)
  const codexAt = words.findIndex(isCodex)
  return words.some(isGemini) || (codexAt >= 0 && words.slice(codexAt + 1).some(isExec))
}

/** Whether a command starts Codex with more rights than consent for a whole conversation may cover. */
export const codexUnsafe = (line: string): boolean => {
  if (!/codex/i.test(line)) return false
  return wordsOfCommands(line).some(
    // In bash -c 'codex exec …' the inner command is one word.
    (words) => words.some((word) => /\s/.test(word) && codexUnsafe(word)) || startsCodexUnsafely(words),
  )
}

export const startsCodexUnsafely = (words: readonly string[]): boolean => {
  const call = words.slice(words.findIndex(isCodex) + 1 || words.length)
  const exec = call.findIndex(isExec)
  // Options before "exec" are not checked, so they count as unsafe.
  return exec > 0 || (exec === 0 && codexAccess(call.slice(1)) === 'unsafe')
}

/** The words of each command, with braces expanded. If the text cannot be parsed, it is split at spaces. */
const wordsOfCommands = (line: string): string[][] =>
  exactCommands(line)?.map(({ words }) =>
    words.flatMap(({ text, exact }) => (exact ? text : text.split(/[{},]/))),
  ) ??
  line.split(/[;&|\r\n]+/).map((command) =>
    command
      .replace(/['"]/g, '')
      .split(/[\s{},]+/)
      .filter(Boolean),
  )

const codexAccess = (args: readonly string[]): 'read' | 'write' | 'unsafe' => {
  const known = codexArgs(args)
  if (!known?.configs.every(codexSafeConfig)) return 'unsafe'
  const sandboxes = [
    ...known.sandboxes,
    // `codexSafeConfig` allows no other value of this setting.
    ...known.configs.filter((config) => config.startsWith('sandbox_mode')).map(() => 'read-only'),
  ]
  if (!sandboxes.every((sandbox) => sandbox === 'read-only' || sandbox === 'workspace-write')) return 'unsafe'
  return sandboxes.length > 0 && !sandboxes.includes('workspace-write') ? 'read' : 'write'
}

/** The sandboxes and settings in the arguments; null if an option is unknown. */
const codexArgs = (args: readonly string[]): { sandboxes: string[]; configs: string[] } | null => {
  const sandboxes: string[] = []
  const configs: string[] = []
  const rest = args.values()
  for (const arg of rest) {
    if (!/^-./.test(arg) || CODEX_BARE_FLAGS.includes(arg)) continue
    const [, flag = arg, attached] = /^(--[\w-]+)=(.*)$/s.exec(arg) ?? []
    const value = attached ?? rest.next().value
    if (!CODEX_VALUE_FLAGS.includes(flag) || value === undefined) return null
    if (flag === '-s' || flag === '--sandbox') sandboxes.push(value)
    if (flag === '-c' || flag === '--config') configs.push(value)
  }
  return { sandboxes, configs }
}

const BROWSER = 'mcp_servers.pelmoria-browser'
const NAME = /^[\w.:-]+$/

/** Settings that add no rights, with their allowed values. */
const CODEX_SAFE_CONFIG = new Map([
  ['sandbox_mode', /^read-only$/],
  ['model', NAME],
  ['model_reasoning_effort', NAME],
  [`${BROWSER}.url`, /^(?:\$PELMORIA_BROWSER_MCP_URL|http:\/\/127\.0\.0\.1:\d{2,5}\/mcp)$/],
  [`${BROWSER}.bearer_token_env_var`, /^PELMORIA_BROWSER_MCP_TOKEN$/],
  [`${BROWSER}.default_tools_approval_mode`, /^approve$/],
])

const codexSafeConfig = (config: string): boolean => {
  const [, key = '', value = ''] = /^([^=]*)=(.*)$/s.exec(config) ?? []
  const plain = value.trim().replace(/^(['"])(.*)\1$/s, '$2')
  return CODEX_SAFE_CONFIG.get(key.trim())?.test(plain) ?? false
}
