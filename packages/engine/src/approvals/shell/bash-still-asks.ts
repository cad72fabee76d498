import { codexUnsafe, startsCodexUnsafely } from './agent-programs'
import { bareName, guessCommands, programName, SHELL, unwrap } from './guess-commands'
import { dropHarmlessRedirects, isPipe } from './read-commands'
import { always, anyOf, has } from './read-options'

/** Whether the words after a program's name make it dangerous. */
type Test = (args: string[]) => boolean

/**
 * Matches one of the letters, alone or among others such as "-xf", or one of the long options, which may be shortened.
 */
const hasOption = (letters: string, ...names: string[]): Test => {
  const short = new RegExp(`^-[a-zA-Z\\d]*[${letters}]`)
  return (args) =>
    args.some((arg) => {
      const [long] = /^--[a-z][a-z-]*/.exec(arg) ?? []
      return long ? names.some((name) => name.startsWith(long)) : short.test(arg)
    })
}

const deletes = hasOption('d', '--delete')
const forces = hasOption('f', '--force')

const GIT_STILL_ASKS = new Map<string, Test>([
  ['push', anyOf(forces, hasOption('', '--mirror'), has(/^(?:--force|\+.)/))],
  ['reset', hasOption('', '--hard')],
  ['clean', forces],
  ['branch', anyOf(hasOption('D'), (args) => deletes(args) && forces(args))],
  ['worktree', (args) => args.includes('remove') && forces(args)],
])

const GIT_VALUE = /^(?:-[Cc]|--(?:git-dir|work-tree|namespace|config-env|super-prefix|attr-source))$/

/** Options of git itself, such as "-C", come before the subcommand. */
const gitNeedsConsent: Test = (args) => {
  const seen = new Set<string>()
  let awaitsSubcommand = true
  return args.some((arg, index) => {
    if (programName(arg) === 'git') awaitsSubcommand = true
    else if (awaitsSubcommand && !/^(?:-|$)/.test(arg) && !GIT_VALUE.test(args[index - 1] ?? '')) {
      awaitsSubcommand = false
      // Each test gets all words after the subcommand, also those of later git calls. So each subcommand is tested only
      // once.
      const test = seen.has(arg) ? undefined : GIT_STILL_ASKS.get(arg)
      seen.add(arg)
      return test?.(args.slice(index + 1)) ?? false
    }
    return false
  })
}

/** Tests the words that name the subcommand, such as "pr merge", without the options between them. */
const subcommand =
  (names: RegExp): Test =>
  (args) => {
    const takesValue = /^(?:-[Rce]|--(?:repo|config|env|cwd))$/
    const words = args.filter((arg, index) => /^[^-]/.test(arg) && !takesValue.test(args[index - 1] ?? ''))
    return names.test(words.join(' '))
  }

/** Without a name test before "-delete", "find" deletes the folder with everything in it. */
const findDeletesAll: Test = (args) => {
  const at = args.indexOf('-delete')
  return at >= 0 && !args.slice(0, at).some((arg) => /^-(?:i?(?:name|path|regex)|wholename|empty)$/.test(arg))
}

/**
 * Programs that need consent even in mode "auto". Their names count anywhere in a command, since many programs start
 * others.
 */
const BASH_STILL_ASKS: readonly [program: RegExp, Test][] = [
  [/^(?:sudo|su|doas|dd|mkfs(?:\.\w+)?|shutdown|reboot|halt|diskutil)$/, always],
  [/^(?:osascript|agent-desktop|cliclick)$/i, always],
  [/^rm\b/, hasOption('rR', '--recursive')],
  [/^find$/, findDeletesAll],
  [/^(?:del|rd|rmdir)\b/, has(/\/s/i)],
  [/^(?:remove-item|ri|rm|del|rmdir|rd)\b/i, has(/^-r(?:e(?:c(?:u(?:r(?:se?)?)?)?)?)?(?![\w-])/i)],
  [/\bgit$/, gitNeedsConsent],
  // npm accepts "pu" and longer beginnings for "publish".
  [/\bnpm$/, has(/^pu(?:b(?:l(?:i(?:sh?)?)?)?)?$/)],
  [/\b(?:pnpm|yarn|bun)$/, has(/^publish$/)],
  [/\bgh$/, subcommand(/(?:^| )(?:pr merge|release (?:create|new)|repo (?:delete|archive))\b/)],
  [/\bvercel\b|^vc$/, (args) => /(?:^| )--(?:prod|target[= ]production)\b/.test(args.join(' '))],
  [/\bwrangler(?:\.js)?$/, subcommand(/(?:^| )deploy\b/)],
]

/** Texts that need consent wherever they occur in a command. */
const MENTIONS = [
  /\b(?:Invoke-Expression|iex|Stop-Computer|Restart-Computer|Format-Volume|Clear-Disk)\b/i,
  /\b(?:System Events|UIAutomationClient|AutomationElement)\b/i,
  // The sockets of the network daemon, and the tools and key files for remote PCs.
  /\b(?:network|vesper)\.sock\b|pelmoria-network-[0-9a-f]{16}|\/tmp\/pelmoria-network-\d/i,
  /\b(?:dispatch-central|dispatch_(?:list|pair_code|answer|revoke|order|settle)|dispatch\.(?:key|db|lock))\b/i,
]

/** Matches a shell that runs the output of a command: bash -c "$(curl …)" and bash <(curl …). */
const SHELL_RUNS_OUTPUT = /(?:^|[\s/(;&|])(?:sh|bash|zsh)\s+(?:-[\w-]+\s+)*(?:<(?:<<)?\s*)?["']?(?:[$<]\(|`)/

const commandNeedsConsent = (words: string[], operatorBefore: string): boolean => {
  const programIndex = words.length - unwrap(words.map((text) => ({ text }))).length
  // The program's name may be written in capitals. Later in the command, "DD" or "Shutdown" is just a word.
  const names = words.map((word, index) => (index <= programIndex ? programName(word) : bareName(word)))
  const text = words.join(' ')
  return (
    (isPipe(operatorBefore) && SHELL.test(names[programIndex]?.split(/[)<>]/, 1)[0] ?? '')) ||
    MENTIONS.some((mention) => mention.test(text)) ||
    BASH_STILL_ASKS.some(([program, test]) => {
      const at = names.findIndex((name) => program.test(name))
      return at >= 0 && test(words.slice(at + 1))
    })
  )
}

// A longer text needs consent without being parsed, so that the engine does not stall.
const LONGEST_TEXT = 64_000
const MOST_OPERATORS = 2000

/** A command that looks up the program to run: $(which git). */
const PROGRAM_LOOKUP = /(?:\$\(|`)(?:which|command -v|type -[pP]) +([\w.-]+)[)`]/g
/** A file pattern in place of the program's name. It may match any program. */
const PROGRAM_PATTERN = /bin\/[^/]{0,32}[*?[]/

/** Checks each command by itself. Splits within quotes too, since the text may be PowerShell or contain a script. */
const textNeedsConsent = (text: string): boolean =>
  text
    .split(/(\|[|&]?|[;&])/)
    .some((piece, index, all) => commandNeedsConsent(piece.split(/[\s(`'"!]+/), all[index - 1] ?? ''))

const USUAL_VARIABLES = new Map([
  ['IFS', ' '],
  ['SHELL', 'sh'],
  ['BASH', 'bash'],
  ['0', 'sh'],
])

/**
 * Whether a command of any shell needs consent even in mode "auto", because it destroys, sends data out or takes
 * control of the PC.
 */
export const bashStillAsks = (command: string): boolean => {
  if (command.length > LONGEST_TEXT || command.split(/[;&|]/).length > MOST_OPERATORS) return true
  const { commands, complete } = guessCommands(command, (name) => USUAL_VARIABLES.get(name))
  if (!complete) return true

  const text = dropHarmlessRedirects(command.replace(/\\\r?\n/g, '')).replace(PROGRAM_LOOKUP, '$1')
  // Check the text as written, since Windows paths need their backslashes, and also without quotes and backslashes,
  // which can hide a command, as in r\m "-rf" x.
  const readings = new Set([text, text.replace(/['"\\]/g, '')])
  if (SHELL_RUNS_OUTPUT.test(text) || [...readings].some(textNeedsConsent) || codexUnsafe(command))
    return true

  return commands.some(({ args, operatorBefore }) => {
    const words = args.map(({ text }) => text)
    return (
      commandNeedsConsent(words, operatorBefore) ||
      PROGRAM_PATTERN.test(unwrap(args)[0]?.text ?? '') ||
      (args.every(({ unknown }) => !unknown) && startsCodexUnsafely(words))
    )
  })
}
