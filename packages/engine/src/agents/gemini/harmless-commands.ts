// In its default mode the program (0.59 to 0.72) runs commands that it considers harmless without asking, unless a rule
// with a pattern says otherwise (asking-policy.ts). Some of them can write, such as "uniq a b". We do not count those
// as harmless: a turn that runs one without asking is ended.

type ArgumentCheck = (args: string[]) => boolean

const always: ArgumentCheck = () => true
const without =
  (option: RegExp): ArgumentCheck =>
  (args) =>
    !args.some((arg) => option.test(arg))

const GIT_READS = ['status', 'log', 'diff', 'show', 'branch']
const GIT_UNSAFE_OPTIONS = /^(-c|--(config-env|output|ext-diff|textconv|exec|paginate))/
const BRANCH_LIST_OPTIONS = /^(-[alr]|-vv?|--(list|show-current|all|remotes|verbose|format=.*))$/

const isReadOnlyGit: ArgumentCheck = (args) => {
  const at = args.findIndex((arg, i) => !arg.startsWith('-') && args[i - 1] !== '-C')
  const [command = '', ...rest] = args.slice(at)
  if (!GIT_READS.includes(command) || args.some((arg) => GIT_UNSAFE_OPTIONS.test(arg))) return false
  return command !== 'branch' || rest.every((arg) => BRANCH_LIST_OPTIONS.test(arg))
}

/** Also true for the value after -f, -s or -w. */
const isUniqOption = (arg: string, at: number, args: string[]): boolean =>
  /^--?\w/.test(arg) || /^-[fsw]$/.test(args[at - 1] ?? '')

const withAnyArguments = (words: string): [string, ArgumentCheck][] =>
  words.split(' ').map((word) => [word, always])

const POSIX = new Map([
  ...withAnyArguments('cat cd cut echo expr false grep head id ls nl numfmt paste pwd rev seq stat tac tail'),
  ...withAnyArguments('tr true uname wc which whoami'),
  ['uniq', (args) => args.slice(0, -1).every(isUniqOption)],
  ['base64', without(/^-(?:[a-zA-Z]*o|-o)/)],
  ['find', without(/^-(exec|ok|delete|fls|fprint)/)],
  ['rg', without(/^(-z$|--(pre|hostname-bin|search-zip)\b)/)],
  [
    'sed',
    ([quiet, lines = '', ...files]) => quiet === '-n' && /^\d+(,\d+)?p$/.test(lines) && without(/^-./)(files),
  ],
  ['git', isReadOnlyGit],
])

const WINDOWS = new Map([
  ...withAnyArguments(
    'attrib cd dir echo findstr hostname more pwd sort systeminfo type ver vol where whoami',
  ),
  ...withAnyArguments('get-childitem get-content get-eventlog get-help get-location get-process get-service'),
  ...withAnyArguments('select-string'),
  ['git', isReadOnlyGit],
])

const WORD = /(?:'[^']*'|"[^"\\$`]*"|\\[^\r\n]|[^\s'"\\$`;&|<>(){}*?[\]#])+/g

/** The words of a single command without shell expansions; null for any other. */
const plainWords = (command: string): string[] | null => {
  if (/[\r\n]/.test(command.trim()) || command.replace(WORD, '').trim() !== '') return null
  const words = command.match(WORD) ?? []
  return words.map((word) => word.replace(/'([^']*)'|"([^"]*)"|\\(.)/g, '$1$2$3'))
}

// In PowerShell a backslash is an ordinary character. The program also allows wildcards, variables and chained commands
// there.
const POWERSHELL_WORD = /(?:'[^']*'|"(?:[^"$`]|\$(?!\())*"|[^\s'"`;&|<>(){}@#])+/g
const POWERSHELL_COMMAND = new RegExp(`${POWERSHELL_WORD.source}(?:[ \\t]+${POWERSHELL_WORD.source})*`, 'g')

const isHarmlessInPowerShell = (line: string): boolean => {
  const commands = line.match(POWERSHELL_COMMAND) ?? []
  const between = line.replace(POWERSHELL_COMMAND, '').replace(/[ \t]/g, '')
  if (commands.length === 0 || !/^(?:&&|\|\|?|;|[\r\n])*$/.test(between)) return false
  return commands.every((command) => {
    const words = (command.match(POWERSHELL_WORD) ?? []).map((word) => word.replace(/['"]/g, ''))
    const [program = '', ...args] = words
    return WINDOWS.get(program.toLowerCase().replace(/\.exe$/, ''))?.(args) ?? false
  })
}

/** Whether this is one of the harmless commands that the program runs without asking. */
export const isKnownHarmless = (command: string, platform = process.platform): boolean => {
  if (platform === 'win32') return isHarmlessInPowerShell(command)
  const [program = '', ...args] = plainWords(command) ?? []
  return POSIX.get(program)?.(args) ?? false
}
