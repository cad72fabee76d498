import { codexUnsafe, startsCodexUnsafely } from './agent-programs'
import {
  type ArgumentTest,
  allOf,
  hasOption,
  isRehearsal,
  not,
  type Programs,
  subcommand,
} from './argument-tests'
import { DESTROYING, GIT_LOSES } from './destroying-commands'
import { type GuessedCommand, guessCommands, programName, SHELL, unwrap } from './guess-commands'
import { OUTGOING } from './outgoing-commands'
import { dropHarmlessRedirects, isPipe } from './read-commands'
import { always, anyOf, has } from './read-options'
import { mayStartOthers, runsOneOf } from './started-programs'

const deletes = hasOption('d', '--delete')
const forces = hasOption('f', '--force')

const GIT_EACH_TIME = new Map<string, ArgumentTest>([
  ['push', anyOf(forces, hasOption('', '--mirror'), has(/^(?:--force|\+.)/))],
  ['reset', hasOption('', '--hard')],
  ['clean', forces],
  ['branch', anyOf(hasOption('D'), (args) => deletes(args) && forces(args))],
  ['worktree', (args) => args.includes('remove') && forces(args)],
])

const GIT_VALUE = /^(?:-[Cc]|--(?:git-dir|work-tree|namespace|config-env|super-prefix|attr-source))$/

/** Options of git itself, such as "-C", come before the subcommand. */
const git =
  (subcommands: Map<string, ArgumentTest>): ArgumentTest =>
  (args) => {
    const at = args.findIndex((arg, index) => !/^(?:-|$)/.test(arg) && !GIT_VALUE.test(args[index - 1] ?? ''))
    return subcommands.get(args[at] ?? '')?.(args.slice(at + 1)) ?? false
  }

/** Without a name test before "-delete" or "-exec rm", "find" deletes everything in the folder. */
const findDeletesAll: ArgumentTest = (args) => {
  const at = args.findIndex(
    (arg, index) => arg === '-delete' || (arg === 'rm' && /^-exec/.test(args[index - 1] ?? '')),
  )
  return at >= 0 && !args.slice(0, at).some((arg) => /^-(?:i?(?:name|path|regex)|wholename|empty)$/.test(arg))
}

/** Programs that need consent each time, whatever the person has always allowed. */
const EACH_TIME: Programs = [
  [/^(?:sudo|su|doas|dd|mkfs(?:\.\w+)?|shutdown|reboot|halt|poweroff|diskutil)$/, always],
  [/^(?:osascript|agent-desktop|cliclick)$/i, always],
  [/^rm$/, hasOption('rR', '--recursive')],
  [/^find$/, findDeletesAll],
  [/^(?:del|rd|rmdir)$/, has(/^\/s(?:\/|$)/i)],
  [/^(?:remove-item|ri|rm|del|rmdir|rd)$/i, has(/^-r(?:e(?:c(?:u(?:r(?:se?)?)?)?)?)?(?![\w-])/i)],
  [/^git$/, git(GIT_EACH_TIME)],
  // npm accepts "pu" and longer beginnings for "publish".
  [/^npm$/, allOf(has(/^pu(?:b(?:l(?:i(?:sh?)?)?)?)?$/), not(isRehearsal))],
  [/^(?:pnpm|yarn|bun)$/, allOf(has(/^publish$/), not(isRehearsal))],
  [/^gh$/, subcommand(/(?:^| )(?:pr merge|release (?:create|new)|repo (?:delete|archive))\b/)],
  [/^(?:vercel|vc)$/, (args) => /(?:^| )--(?:prod|target[= ]production)\b/.test(args.join(' '))],
  [/^wrangler(?:\.js)?$/, subcommand(/(?:^| )deploy\b/)],
]

/** Programs that need consent in mode "auto", unless the person has always allowed them. */
const UNLESS_ALLOWED: Programs = [[/^git$/, git(GIT_LOSES)], ...DESTROYING, ...OUTGOING]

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

/** Whether a pipe passes a script to a shell. */
const runsShell = (words: readonly string[], operatorBefore: string): boolean => {
  const [program] = unwrap(words.map((text) => ({ text })))
  return isPipe(operatorBefore) && SHELL.test(programName(program?.text.replace(/[)<>].*/s, '') ?? ''))
}

/** Variables of a script that are named like a program, as in "yyyy, mm, dd = …". */
const LIKE_PROGRAMS = /\b(?:dd|nc|su)(?= (?:[=+*/%]=?|in)\s)|(?<== )(?:dd|nc|su)$/g

/** Reads a text that may be a script in any language, so it also splits at quotes and brackets. */
const scriptNeedsConsent = (programs: Programs, text: string): boolean =>
  text.split(/(\|[|&]?|[;&\n])/).some((piece, index, all) => {
    const words = piece
      .replace(LIKE_PROGRAMS, '')
      .split(/[\s(`'"!]+/)
      .map((word) => word.replace(/^\w+=/, ''))
      .filter(Boolean)
    return runsShell(words, all[index - 1] ?? '') || runsOneOf(programs, { words, isScript: true })
  })

// A longer text needs consent without being parsed, so that the engine does not stall.
const LONGEST_TEXT = 64_000
const MOST_OPERATORS = 2000

/** A command that looks up the program to run: $(which git). */
const PROGRAM_LOOKUP = /(?:\$\(|`)(?:which|command -v|type -[pP]) +([\w.-]+)[)`]/g
/** A file pattern in place of the program's name. It may match any program. */
const PROGRAM_PATTERN = /bin\/[^/]{0,32}[*?[]/

const USUAL_VARIABLES = new Map([
  ['IFS', ' '],
  ['HOME', '~'],
  ['SHELL', 'sh'],
  ['BASH', 'bash'],
  ['0', 'sh'],
])

/** The texts that a command reads: its here-documents, and what "echo" or "cat" passes to it through a pipe. */
const inputOf = ({ input, operatorBefore }: GuessedCommand, previous?: GuessedCommand): string[] => {
  const passes = isPipe(operatorBefore) && /^(?:echo|printf|cat)$/.test(previous?.args[0]?.text ?? '')
  const piped = passes && previous ? [...previous.args, ...previous.input] : []
  return [...input, ...piped].map(({ text }) => text)
}

const commandNeedsConsent = (programs: Programs, command: GuessedCommand, input: string[]): boolean => {
  const { args, operatorBefore } = command
  const words = args.map(({ text }) => text)
  const [program = '', ...rest] = unwrap(args).map(({ text }) => text)
  const name = programName(program)
  // `guessCommands` has already read the scripts of a shell.
  const runsTexts = !SHELL.test(name) && name !== 'eval' && mayStartOthers(name, rest)
  const scripts = runsTexts ? [...rest.filter((text) => /[\s(]/.test(text)), ...input] : []
  return (
    runsShell(words, operatorBefore) ||
    runsOneOf(programs, { words, input }) ||
    scripts.some((script) => scriptNeedsConsent(programs, script)) ||
    PROGRAM_PATTERN.test(program) ||
    MENTIONS.some((mention) => mention.test(words.join(' '))) ||
    (args.every(({ unknown }) => !unknown) && startsCodexUnsafely(words))
  )
}

const needsConsent = (programs: Programs, command: string): boolean => {
  if (command.length > LONGEST_TEXT || command.split(/[;&|]/).length > MOST_OPERATORS) return true
  // "command -v sudo" runs nothing.
  const line = command.replace(PROGRAM_LOOKUP, '$1').replace(/\bcommand -[vV] /g, 'which ')
  const { commands, complete } = guessCommands(line, (name) => USUAL_VARIABLES.get(name))
  if (!complete) return true
  return (
    MENTIONS.some((mention) => mention.test(command)) ||
    SHELL_RUNS_OUTPUT.test(dropHarmlessRedirects(line)) ||
    codexUnsafe(command) ||
    commands.some((one, index) => commandNeedsConsent(programs, one, inputOf(one, commands[index - 1])))
  )
}

/** Whether a command needs consent each time, even if the person has always allowed its program. */
export const bashAsksEachTime = (command: string): boolean => needsConsent(EACH_TIME, command)

/**
 * Whether a command of any shell needs consent even in mode "auto", because it destroys, sends data out or takes
 * control of the PC.
 */
export const bashStillAsks = (command: string): boolean =>
  needsConsent([...EACH_TIME, ...UNLESS_ALLOWED], command)
