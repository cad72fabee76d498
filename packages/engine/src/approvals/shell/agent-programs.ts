import { type Piece, readPieces, type Word } from './shell-words'

/** The verdict on a shell call of one of the programs that agents put to work themselves. */
export interface ProgramVerdict {
  decision: 'auto' | 'ask'
  /** Calls of this kind run for the rest of the conversation once the person has allowed one. */
  kind?: 'codex-write' | 'gemini-call'
}

const GEMINI_FREE = ['--dry-run', '--help', '-h', '--usage', '--version']

const CODEX_VALUE_FLAGS = ['-s', '--sandbox', '-C', '--cd', '-c', '--config', '-m', '--model']
const CODEX_BARE_FLAGS = ['--json', '--skip-git-repo-check', '--last']

const isCodex = (word: string) => /(?:^|[\\/])codex(?:\.exe|\.cmd)?$/i.test(word)
const isExec = (word: string) => word === 'exec' || word === 'e'
const isGemini = (word: string) => /(?:^|[\\/])gemini-api$/.test(word)

/** The application sets this variable for its agents, to an address. */
const isKnown = ({ parts }: Word): boolean =>
  parts.every(
    (part) =>
      part.kind === 'text' ||
      (part.kind === 'variable' && !part.splits && part.name === 'PELMORIA_BROWSER_MCP_URL'),
  )

/** The words of a single command, when the text alone says what the program gets; else null. */
export const simpleWords = (command: string): string[] | null => {
  const [piece, ...more] = readPieces(command) ?? []
  if (!piece?.words.length || more.length > 0 || !piece.words.every(isKnown)) return null
  return piece.words.map(({ text }) => text)
}

/** The verdict on a command given as its simple words; null leaves it to the other shell rules. */
export const harnessTool = (words: readonly string[]): ProgramVerdict | null => {
  const [program, second = '', ...args] = words
  if (program === 'gemini-api') {
    // Behind "--" nothing is an option any more.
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

/** The piece starts an agent that can do anything, be it through another program. */
export const runsAgentProgram = (piece: Piece): boolean => {
  const words = piece.words.map(({ text }) => text)
  return words.some(isGemini) || words.slice(words.findIndex(isCodex) + 1 || words.length).some(isExec)
}

/** Whether a command starts Codex with more rights than the person could grant for a whole conversation. */
export const codexUnsafe = (command: string): boolean => {
  if (!/codex/i.test(command)) return false
  return piecesOf(command).some(
    // A shell gets a whole command as one word: bash -c 'codex exec …'
    (words) => words.some((word) => /\s/.test(word) && codexUnsafe(word)) || startsCodexUnsafely(words),
  )
}

export const startsCodexUnsafely = (words: readonly string[]): boolean => {
  const call = words.slice(words.findIndex(isCodex) + 1 || words.length)
  const exec = call.findIndex(isExec)
  return exec > 0 || (exec === 0 && codexAccess(call.slice(1)) === 'unsafe')
}

/** The words of each piece with lists in braces taken apart; guessed at the blanks where they cannot be read. */
const piecesOf = (command: string): string[][] =>
  readPieces(command)?.map((piece) =>
    piece.words.flatMap(({ text, final }) => (final ? text : text.split(/[{},]/))),
  ) ??
  command.split(/[;&|\r\n]+/).map((piece) =>
    piece
      .replace(/['"]/g, '')
      .split(/[\s{},]+/)
      .filter(Boolean),
  )

const codexAccess = (args: readonly string[]): 'read' | 'write' | 'unsafe' => {
  const known = codexArgs(args)
  if (!known?.configs.every(codexSafeConfig)) return 'unsafe'
  const sandboxes = [
    ...known.sandboxes,
    ...known.configs.filter((config) => config.startsWith('sandbox_mode')).map(() => 'read-only'),
  ]
  if (!sandboxes.every((sandbox) => sandbox === 'read-only' || sandbox === 'workspace-write')) return 'unsafe'
  return sandboxes.length > 0 && !sandboxes.includes('workspace-write') ? 'read' : 'write'
}

/** The sandboxes and settings that the arguments ask for; null when there is an option that is not known. */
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

/** Settings that give no further rights, with the values they may have. */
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
