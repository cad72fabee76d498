import { FIND_STARTS } from '../secret-holders'
import { named, type Programs, subcommand } from './argument-tests'
import { bareName, programName, unwrap } from './guess-commands'
import { mayRunScript } from './path-operands'
import { anyOf, has } from './read-options'

/**
 * Daily programs whose arguments are only names and texts, besides those that `mayRunScript` knows. Any other program
 * may start the one that a word names, and run a text as a script.
 */
const STARTS_NONE = named(
  `rm mkdir rmdir touch chmod chown tee pbcopy clip test \\[\\[? man code open vim? nano make curl wget pip3? apt apt-get
    apt-cache dpkg brew cargo go npm pnpm yarn bun`,
)

/** The arguments with which such programs do start another one. */
const STARTS_WITH: Programs = [
  [/^(?:npm|pnpm|yarn|bun)$/, subcommand(/^(?:exec|dlx|x)\b/)],
  [/^git$/, anyOf(subcommand(/^(?:submodule foreach|bisect run|rebase|filter-branch)\b/), has(/^alias\./))],
  [/^awk$/, has(/\bsystem\s*\(/)],
  [/^fd(?:find)?$/, has(/^(?:-[xX]$|--exec)/)],
]

/** A name or an absolute path. A relative path such as "packages/su" names a file of the project. */
const INSTALLED = /^(?:[^/\s]+|[/~]\S*|\S*\.bin\/\S*)$/

/** Programs that run the file which their first argument names, wherever it is. */
const RUNS_FILE = named('(?:ba|z)?sh node tsx python3?')

interface Words {
  words: readonly string[]
  /** The texts that the command reads, as far as the line contains them. */
  input?: readonly string[]
  /** The words come from a script in another language, where any of them may name a program. */
  isScript?: boolean
}

/** Whether the program may start others that its arguments name. */
export const mayStartOthers = (program: string, args: readonly string[]): boolean =>
  (mayRunScript(program) && !STARTS_NONE.test(program)) ||
  STARTS_WITH.some(([name, test]) => name.test(program) && test(args))

/** Whether a command runs one of the programs, also through another one such as "xargs", with matching arguments. */
export const runsOneOf = (programs: Programs, { words, input, isScript = false }: Words): boolean => {
  const first = words.length - unwrap(words.map((text) => ({ text }))).length
  const program = programName(words[first] ?? '')
  const startsAny = isScript || mayStartOthers(program, words.slice(first + 1))
  const names = words.map((word, index) => {
    // The program's name may be written in capitals. Later in the command, "DD" or "Shutdown" is just a word.
    if (index <= first) return programName(word)
    const starts =
      (startsAny && INSTALLED.test(word)) ||
      (index === first + 1 && RUNS_FILE.test(program)) ||
      FIND_STARTS.test(words[index - 1] ?? '')
    return starts ? bareName(word) : ''
  })
  // A program may start itself, as in "git submodule foreach git …", so look behind it too. The test gets all words after
  // the first match, also those of later matches: one test for each match would take too long for a long line.
  return programs.some(([wanted, test]) =>
    [0, first + 1].some((from) => {
      const at = names.findIndex((name, index) => index >= from && wanted.test(name))
      return at >= 0 && test(words.slice(at + 1), input)
    }),
  )
}
