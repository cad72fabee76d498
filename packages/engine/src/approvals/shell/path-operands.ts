import { type GuessedCommand, type GuessedWord, programName, unwrap } from './guess-commands'
import { isPipe } from './read-commands'
import { forNames, type OptionReader } from './read-options'
import { readGitGrep, readGrep, readJq, readRg, readSed } from './search-options'

/** What a command does with one of its paths. */
export interface PathUse {
  path: GuessedWord
  /** The command prints the contents of files, not only their names. */
  reads?: boolean
  /** The command goes through everything below the folder. */
  descends?: boolean
  /** The command only lists the names of the files below the folder. */
  lists?: boolean
  /** The command only prints the path itself. That matters if another command opens the printed files. */
  printsPath?: boolean
  /**
   * The command prints only a little of each file. So a pattern such as "*.ts" needs no consent, although it could
   * match a file with keys.
   */
  skims?: boolean
  /** The word may be something else, such as a branch. It counts as a path only if the file exists. */
  ifExists?: boolean
  /** Not a path, but a pattern for the names of the searched files. */
  filter?: boolean
}

type Use = Omit<PathUse, 'path'>
type Uses = (args: GuessedWord[], piped: boolean) => PathUse[]

const HERE: GuessedWord = { text: '.', pattern: false, unknown: false }
const READS: Use = { reads: true }
const SEARCHES: Use = { reads: true, descends: true, skims: true }
const LISTS: Use = { descends: true, lists: true }

const withUse = (use: Use, paths: readonly GuessedWord[]): PathUse[] =>
  paths.map((path) => ({ ...use, path }))
const isOption = ({ text }: GuessedWord) => text.startsWith('-')
const orHere = (paths: GuessedWord[]) => (paths.length > 0 ? paths : [HERE])

/** Every word that may be a path: the operands, the values of "--name=value", and options with an unknown part. */
const candidates = (args: readonly GuessedWord[]): GuessedWord[] => {
  const end = args.findIndex(({ text }) => text === '--')
  return args.flatMap((arg, index) => {
    if (!isOption(arg) || (end >= 0 && index > end)) return arg
    const at = arg.text.indexOf('=')
    if (at >= 0) return { ...arg, text: arg.text.slice(at + 1) }
    return arg.unknown ? { ...arg, text: '' } : []
  })
}

const allPaths =
  (use: Use): Uses =>
  (args) =>
    withUse(use, candidates(args))

/** Limit for paths within texts. Checking more of them is pointless, since a script can build any path anyway. */
const MOST_EMBEDDED = 100

/** The paths within a text, as in "if=/a", "-a/b", "@~/a" or a script. */
const pathsIn = (use: Use, args: readonly GuessedWord[]): PathUse[] => {
  const found = new Map<string, PathUse>()
  for (const arg of args) {
    for (const [text] of arg.text.matchAll(/(?<=[\s'"`,;:()<>|&=@]|^|^-[a-zA-Z])~?\/[^\s'"`,;:()<>|&=@]+/g)) {
      if (found.size >= MOST_EMBEDDED) break
      found.set(text, { ...use, path: { ...arg, text, pattern: false } })
    }
  }
  return [...found.values()]
}

/** The paths inside words that are more than a path, such as "if=/a". */
const embeddedPaths = (args: readonly GuessedWord[]): PathUse[] =>
  pathsIn(
    {},
    args.filter(({ text }) => !/^[~/][^\s'"`,;:()<>|&=@]*$/.test(text)),
  )

/** For programs whose first operand is a pattern or a script and not a path. */
const pathsAfterPattern =
  (
    read: OptionReader,
    use: Use,
    searchesHere: (options: string[], piped: boolean) => boolean = () => false,
  ): Uses =>
  (args, piped) => {
    const { known, options, operands, rest } = read(args)
    const names = options.map(({ name }) => name)
    const valuesOf = (name: RegExp) =>
      options.flatMap((one) => (name.test(one.name) ? { ...one.word, text: one.value ?? '' } : []))
    const givesPattern = /^(?:-[ef]|--regexp|--file|--files)$/
    const isGiven = read !== readJq && names.some((name) => givesPattern.test(name))
    const paths = [...operands, ...rest].slice(isGiven ? 0 : 1)
    const isHere = paths.length === 0 && searchesHere(names, piped)
    // A word that the shell expands may become options or several words. Then it is unclear which word is the pattern,
    // and any word may be a path.
    const mayBecomeOptions = args.filter(
      ({ text, pattern, unknown }) => unknown || (pattern && !/^[^-*?[]/.test(text)),
    )
    const unsure = !known || mayBecomeOptions.some(({ text }) => !/^--[\w-]+=/.test(text))
    return [
      ...withUse(use, isHere ? [HERE] : paths),
      ...withUse(READS, valuesOf(/^(?:-f|--file)$/)),
      ...withUse(
        { filter: true },
        valuesOf(/^(?:-g|--i?glob|--include)$/).filter(({ text }) => !text.startsWith('!')),
      ),
      ...withUse(
        { ...use, ifExists: true },
        candidates(args.filter((arg) => unsure || (arg.pattern && !isOption(arg)))),
      ),
    ]
  }

const grep = pathsAfterPattern(readGrep, SEARCHES, (options) =>
  options.some((name) => /^-[rRd]$|^--(?:rec|der|dir)/.test(name)),
)
const rgSearches = pathsAfterPattern(readRg, SEARCHES, (_, piped) => !piped)
const rgLists = pathsAfterPattern(readRg, LISTS, () => true)
const rg: Uses = (args, piped) =>
  readRg(args).options.some(({ name }) => name === '--files')
    ? rgLists(args, piped).filter(({ filter }) => !filter)
    : rgSearches(args, piped)

const gitGrep = pathsAfterPattern(readGitGrep, { ...SEARCHES, ifExists: true }, (options) =>
  options.includes('--no-index'),
)

/** git itself matches the patterns after "--". They may begin with ":/" or ":(glob)"; ":!" excludes files. */
const pathspecs = (args: GuessedWord[]): PathUse[] => {
  const end = args.findIndex(({ text }) => text === '--')
  const specs = args
    .slice(end < 0 ? args.length : end + 1)
    .filter(({ text }) => !/^:(?:[!^]|\(exclude)/.test(text))
  return withUse(
    { filter: true },
    specs.map((spec) => ({ ...spec, text: spec.text.replace(/^:(?:\([^)]*\))?/, '') })),
  )
}

/** An operand of git may be a commit, a file, or a file in a commit: "HEAD:.env". */
const git: Uses = (args, piped) => {
  const at = args.findIndex((arg, index) => !isOption(arg) && !/^-[Cc]$/.test(args[index - 1]?.text ?? ''))
  const rest = args.slice(at + 1)
  const subcommand = args[at]?.text ?? ''
  const searchesAny = rest.some(({ text }) => text === '--no-index')
  const folder = withUse({ descends: searchesAny }, candidates(args.slice(0, Math.max(at, 0))))
  if (subcommand === 'grep') return [...folder, ...gitGrep(rest, piped), ...pathspecs(rest)]
  if (!/^(?:diff|show|log|blame|cat-file)$/.test(subcommand)) return withUse({}, candidates(args))
  const isText = /^(?:-[SG]|--(?:grep|author|committer))$/
  const operands = rest.filter((arg, index) => !isOption(arg) && !isText.test(rest[index - 1]?.text ?? ''))
  const lineRanges = rest.filter(({ text }) => text.startsWith('-L'))
  const inCommits = [...operands, ...lineRanges].flatMap((arg) =>
    /^[^:]*:[^/!^(]/.test(arg.text) ? { ...arg, text: arg.text.slice(arg.text.lastIndexOf(':') + 1) } : [],
  )
  return [
    ...folder,
    ...withUse({ ...SEARCHES, descends: subcommand === 'diff', ifExists: true }, operands),
    ...withUse(READS, inCommits),
    ...pathspecs(rest),
  ]
}

/** Whether "find -exec" or "xargs" runs a program that prints only names, ages and sizes. */
const onlyLists = (args: readonly GuessedWord[]): boolean => {
  const program = args.find(({ text }) => !/^(?:-|\d+$|\{\}$)/.test(text))
  return /^(?:ls|du|stat|dirname|basename)$/.test(program?.text ?? '')
}

const find: Uses = (args, piped) => {
  const start = args.findIndex(({ text }) => !/^-[HLPExs]$/.test(text))
  const end = args.findIndex(({ text }, index) => index >= start && /^[-(!]/.test(text))
  const lists = args.every(
    ({ text }, index) => !/^-(?:exec|ok|delete)/.test(text) || onlyLists(args.slice(index + 1)),
  )
  const started = args.findIndex(({ text }) => /^-(?:exec|ok)/.test(text)) + 1
  return [
    ...withUse({ descends: true, lists }, orHere(args.slice(start, end < 0 ? undefined : end))),
    ...(started > 0 ? anyWord(args.slice(started), piped) : []),
  ]
}

const ls: Uses = (args) =>
  withUse(args.some(({ text }) => /^-[a-zA-Z\d]*R|^--?rec/.test(text)) ? LISTS : {}, orHere(candidates(args)))

/**
 * A copied or moved folder can be read at its new place, so all files in it are checked. The last operand is the
 * target.
 */
const copies =
  (isDeep: (option: string) => boolean): Uses =>
  (args) => {
    const paths = candidates(args)
    const sources = paths.length > 1 ? paths.slice(0, -1) : paths
    const descends = args.some(({ text }) => isDeep(text))
    return [...withUse({ descends }, sources), ...withUse({}, paths.slice(sources.length))]
  }

const packs: Uses = (args) => withUse({ descends: true }, candidates(args))
const tar: Uses = (args, piped) =>
  /^-?[a-zA-Z]*c|^--create/.test(args[0]?.text ?? '') || args.some(({ text }) => /^-c|^--create/.test(text))
    ? packs(args, piped)
    : withUse({}, candidates(args))

/** A jq filter can import files from any folder. */
const jq: Uses = (args, piped) => [
  ...pathsAfterPattern(readJq, READS)(args, piped),
  ...(args.some(({ text }) => /\b(?:import|include)\s*["#]/.test(text))
    ? [{ path: { ...HERE, unknown: true } }]
    : []),
]

/**
 * For programs that print only numbers about files. With "--files0-from", which may be shortened to "--f", they print
 * the lines of that file in their errors, whatever it contains.
 */
const counts: Uses = (args) => withUse({ reads: readsNames(args) }, candidates(args))
const readsNames = (args: readonly GuessedWord[]) => args.some(({ text }) => text.startsWith('--f'))

/** "strings @a" and "hexdump -fa" read options or a format from the file "a", and print what they do not understand. */
const dumps: Uses = (args) => {
  const joined = args.flatMap((arg) => {
    const [, text] = /^(?:@|-f)(.+)$/s.exec(arg.text) ?? []
    return text ? { ...arg, text } : []
  })
  return withUse(READS, [...candidates(args), ...joined])
}

const SED_ADDRESS = String.raw`(?:\d+|\$|/(?:[^/\\\n]|\\.)+/)`
const SED_TEXT = String.raw`(?:(?!\1)[^\\\n]|\\.)*`
/** A "d" or a plain "s" command of sed. Neither prints anything or writes another file. */
const SED_EDIT = new RegExp(
  String.raw`^(?:${SED_ADDRESS}(?:,${SED_ADDRESS})?)? ?(?:d|s([/|#,:@%])${SED_TEXT}\1${SED_TEXT}\1[gI\d]*)$`,
)
const SED_EDITS_FILE = /^-i(?:\.\w+)?$/

/** Whether sed only changes its files, and prints nothing of them. */
const onlyEdits = (args: readonly GuessedWord[]): boolean => {
  const texts = args.map(({ text }) => text).filter((text) => text !== '') // macOS needs an empty word after "-i"
  const given = texts.filter((_, index) => texts[index - 1] === '-e')
  const scripts = given.length > 0 ? given : texts.filter((text) => !text.startsWith('-')).slice(0, 1)
  const isPlain = (script: string) =>
    SED_EDIT.test(script) ||
    // Within brackets a ";" ends no command.
    (!script.includes('[') && script.split(/[;\n]/).every((command) => SED_EDIT.test(command.trim())))
  return (
    texts.some((text) => SED_EDITS_FILE.test(text)) &&
    texts.every((text) => !text.startsWith('-') || /^-[eEr]$/.test(text) || SED_EDITS_FILE.test(text)) &&
    args.every(({ unknown }) => !unknown) &&
    scripts.every(isPlain)
  )
}

const sed: Uses = (args, piped) =>
  onlyEdits(args)
    ? withUse({}, candidates(args))
    : [...pathsAfterPattern(readSed, READS)(args, piped), ...embeddedPaths(args)]

const PATH_USES = new Map<string, Uses>([
  ...forNames<Uses>('echo printf', (args) => pathsIn({ printsPath: true }, args)),
  ...forNames('readlink', allPaths({ printsPath: true })),
  ...forNames<Uses>('tr true false pwd which where dirname basename ps id uname for', () => []),
  ...forNames(
    `cat head tail cut nl column od xxd sort uniq tac rev paste base64 less more type get-content gc
    comm cmp join fold fmt pr expand unexpand iconv`,
    allPaths(READS),
  ),
  ...forNames('file shasum md5 md5sum sha256sum', allPaths({ reads: true, skims: true })),
  ...forNames('strings hexdump hd', dumps),
  ['diff', allPaths({ reads: true, descends: true })],
  ...forNames('grep egrep fgrep', grep),
  ['rg', rg],
  ['sed', sed],
  ['jq', jq],
  ...forNames('du wc', counts),
  ...forNames('bat ruff select-string sls findstr', allPaths({ reads: true, skims: true, ifExists: true })),
  [
    'awk',
    (args) => [
      ...withUse({ reads: true, skims: true, ifExists: true }, candidates(args)),
      ...embeddedPaths(args),
    ],
  ],
  ...forNames('ag ack ugrep', allPaths({ ...SEARCHES, ifExists: true })),
  ['git', git],
  ['find', find],
  ...forNames<Uses>('fd fdfind', (args) =>
    withUse(
      { descends: true, lists: !args.some(({ text }) => /^(?:-[xX]$|--exec)/.test(text)) },
      candidates(args),
    ),
  ),
  ...forNames('ls dir get-childitem gci', ls),
  ...forNames(
    'cp rsync scp copy-item cpi',
    copies((option) => /^-[a-zA-Z]*[rRa]|^--(?:rec|arch)/.test(option)),
  ),
  ...forNames(
    'mv ln mount move-item',
    copies(() => true),
  ),
  ...forNames('zip 7z', packs),
  ['tar', tar],
  ['gh', allPaths({})],
  ['tree', (args) => withUse(LISTS, orHere(candidates(args)))],
])

/** Any word of an unknown program may be a path or a script. */
const anyWord: Uses = (args) => [...withUse({}, candidates(args)), ...embeddedPaths(args)]

/** Whether an argument of the program may be a script. Assumed for every program that is not in `PATH_USES`. */
export const mayRunScript = (program: string): boolean => !PATH_USES.has(programName(program))

/** The paths that a command uses. */
export const pathUses = ({ args, operatorBefore, reads }: GuessedCommand): PathUse[] => {
  const [program, ...rest] = unwrap(args)
  const uses = PATH_USES.get(programName(program?.text ?? '')) ?? anyWord
  // Options before the program may change the folder, as in "env -C /a".
  const before = args.slice(0, args.length - rest.length - 1).filter(({ text }) => /^[~/.]/.test(text))
  return [
    ...withUse({ reads: uses !== counts || readsNames(rest) }, reads),
    // The program may itself be a file that the shell reads: in ". /a" it is "/a".
    ...(program
      ? [
          ...withUse({ descends: true }, before),
          ...pathsIn({}, [program]),
          ...uses(rest, isPipe(operatorBefore)),
        ]
      : []),
  ]
}

/** Programs that search folders, with the options that make them follow links. Some always do. */
const FOLLOWS_LINKS = new Map<string, RegExp>([
  ...forNames('grep egrep fgrep ugrep', /^-[a-zA-Z\d]*[RS]|^--deref/),
  ...forNames('rg find fd fdfind ls cp rsync', /^-[a-zA-Z\d]*L|^--?(?:follow|deref|copy-)/),
  ...forNames('ag ack', /^-[a-zA-Z]*f|^--follow/),
  ['tar', /^-?[a-zA-Z]*h|^--deref/],
  ...forNames('diff scp zip 7z', /^/),
])

/** Whether "find" lists only plain files, so no links. */
const findsPlainFiles = (args: readonly GuessedWord[]): boolean => {
  const tests = args
    .map(({ text }) => text)
    .join(' ')
    .replace(/\([^()]*\)/g, '')
  return /(?<!!|-not) -type f(?: |$)/.test(` ${tests}`) && !/ -or?(?: |$)/.test(tests)
}

/**
 * How a command may reach files through links. "search": it follows all links below its folders, also to other folders.
 * "names": it lists the links, and their files are then opened. "tracked": the same, for the links in a git repository.
 */
export type FollowsLinks = 'search' | 'names' | 'tracked'

/** Subcommands and options of git that print the names of files. */
const GIT_LISTS = /^(?:ls-files|ls-tree|--name-only|--files-with-matches|-[a-zA-Z]*l)$/

/** `opensListed`: a command of the line may open the files whose names another one prints. */
export const followsLinks = ({ args }: GuessedCommand, opensListed: boolean): FollowsLinks | null => {
  const [program, ...rest] = unwrap(args)
  const name = programName(program?.text ?? '')
  const follows = FOLLOWS_LINKS.get(name)
  if (follows !== undefined && rest.some(({ text }) => follows.test(text))) return 'search'
  if (name === 'git') return opensListed && rest.some(({ text }) => GIT_LISTS.test(text)) ? 'tracked' : null
  if (name !== 'find' || findsPlainFiles(rest)) return null
  const started = rest.findIndex(({ text }) => /^-(?:exec|ok)/.test(text)) + 1
  return opensListed || (started > 0 && !onlyLists(rest.slice(started))) ? 'names' : null
}

/** After a pipe these print the names that they receive, and open none of those files. */
const NAME_FILTER = /^(?:head|tail|sort|uniq|wc|e?grep|sed|awk|cut|tr|nl|cat|less|column|rev|tac)$/

/** Whether a command may open files whose names another command in the line prints, as in "xargs cat". */
export const opensNamed = ({ args, operatorBefore }: GuessedCommand): boolean => {
  if (args.some(({ unknown }) => unknown)) return true
  const [program, ...rest] = unwrap(args)
  const name = programName(program?.text ?? '')
  return isPipe(operatorBefore) && !NAME_FILTER.test(name) && !(name === 'xargs' && onlyLists(rest))
}

/** Settings of git that name a program to run or a file with more settings. */
const GIT_RUNS =
  /^(?:alias|include|includeif|filter|pager)\.|\.(?:fsmonitor|hookspath|\w*command|pager|editor|external|textconv|driver|helper|program|uploadpack|askpass)$/i

/** Whether `git config` sets a program that git runs. A name without a value after it is only read. */
const setsGitProgram = (args: readonly GuessedWord[]): boolean =>
  args.some(({ text }) => text === 'config') && args.slice(0, -1).some(({ text }) => GIT_RUNS.test(text))

/** Programs and PowerShell commands, with their aliases, that may write to each of their file arguments. */
const WRITES_ALL =
  /^(?:tee|mv|ln|touch|truncate|set-content|sc|add-content|ac|out-file|new-item|ni|move-item|move|mi|rename-item|ren)$/

/** The files that a command writes, by a redirection or with a known program such as "cp". */
export const writtenPaths = ({ args, writes }: GuessedCommand): GuessedWord[] => {
  const [program, ...rest] = unwrap(args)
  const name = programName(program?.text ?? '')
  const paths = candidates(rest)
  const edits = /^(?:sed|perl)$/.test(name) && rest.some(({ text }) => /^-[a-zA-Z]*i|^--i/.test(text))
  if (edits || WRITES_ALL.test(name)) {
    return [...writes, ...paths]
  }
  if (name === 'git' && setsGitProgram(paths)) return [...writes, { ...HERE, text: '.git/config' }]
  if (name === 'curl' || name === 'wget') {
    const namesOutput = /^-[a-zA-Z]*[oO]$|^--output(?:-document)?$/
    return [...writes, ...rest.filter((_, index) => namesOutput.test(rest[index - 1]?.text ?? ''))]
  }
  if (!/^(?:cp|copy|copy-item|cpi|install|rsync)$/.test(name)) return writes
  const target = paths.at(-1)
  // With "-t", the target is not the last path.
  if (!target || rest.some(({ text }) => /^-[a-zA-Z]*t|^--t/.test(text))) return [...writes, ...paths]
  // If the target is a folder, the copies keep their names in it.
  const copies = paths
    .slice(0, -1)
    .map(({ text }) => ({ ...target, text: `${target.text}/${text.split('/').at(-1)}` }))
  return [...writes, target, ...copies]
}
