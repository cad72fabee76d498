import { gitLook } from './git-look'
import type { Piece, Word } from './shell-words'

/** Whether a command with these arguments only looks, or runs the project's own checks. */
type Test = (args: Word[]) => boolean

const always: Test = () => true

/** No argument is an option of that form, and none that expands could become one. */
const without =
  (acting: RegExp): Test =>
  (args) =>
    args.every((arg) => !arg.mayBeOption && !acting.test(arg.text))

const firstIs =
  (allowed: string, rest: Test = always): Test =>
  ([first, ...args]) =>
    first !== undefined && allowed.split(' ').includes(first.text) && rest(args)

const anyOf =
  (...tests: Test[]): Test =>
  (args) =>
    tests.some((test) => test(args))

const NEVER = /(?!)/

/**
 * At most so many arguments after the options and their values: the next one would be a file to write or the new
 * value to set. `valued` are the options that take the next word.
 */
const operands =
  (most: number, { option = /^-./, valued = NEVER, acting = /^--$/ }): Test =>
  (args) => {
    const first = args.findIndex(
      ({ text }, index) => !option.test(text) && !valued.test(args[index - 1]?.text ?? ''),
    )
    // Behind the first one some programs take even "-x" for a name.
    const count = first < 0 ? 0 : args.length - first
    return count <= most && args.every(({ text, expands }) => !expands && !acting.test(text))
  }

const FIND_ACTS = /^-(?:exec|execdir|ok|okdir|delete|fprint|fprint0|fprintf|fls)$/

const finds: Test = (args) =>
  // An unquoted "*.ts" becomes names that end in ".ts", and no acting option does.
  args.every(({ text, mayBeOption }) => !FIND_ACTS.test(text) && (!mayBeOption || /^\*\.\w+$/.test(text)))

// Numbers, "$" and /patterns/ around p, = and q. In whatever order, there is no other command to run.
const PRINTING_SCRIPT = /^(?:[\s\d;,!~+{}$p=q]|\/(?:[^/\\\n]|\\.)*\/[IM]?)*$/

const printsLines: Test = (args) => {
  const options = args.filter(({ text }) => text.startsWith('-'))
  const given = args.filter((_, index) => /^-\w*e$/.test(args[index - 1]?.text ?? ''))
  const scripts = given.length > 0 ? given : args.filter((arg) => !options.includes(arg)).slice(0, 1)
  return (
    args.every((arg) => !arg.mayBeOption) &&
    options.every(({ text }) => /^-[nErsu]*e?$/.test(text)) &&
    options.some(({ text }) => text.includes('n')) &&
    scripts.every(({ text, expands }) => !expands && PRINTING_SCRIPT.test(text))
  )
}

/** A name would be computed with after "-v", and may hold a command; after "-t" zsh computes, which can set PATH. */
const compares: Test = (args) =>
  args.every(({ text, expands }) => !/^-[vRt]$/.test(text) && !(expands && /[*?[{]/.test(text)))

const formatOf = (conversions: string) => new RegExp(`^(?:[^%]|%[-+ #0]*[\\d.]*[${conversions}])*$`)
const TEXTS = formatOf('%sbqc')
const NUMBERS = formatOf('%sbqcdiouxXeEfFgG')

/** "%n" sets a variable such as PATH, and so does zsh when it is to print the number "PATH=5". */
const prints: Test = ([format, ...values]) =>
  format !== undefined &&
  !format.expands &&
  !format.text.startsWith('-') &&
  (TEXTS.test(format.text) ||
    (NUMBERS.test(format.text) &&
      values.every(({ text, expands }) => !expands && !/[=[(]|\+\+|--/.test(text))))

const TSC = without(/^@|^--?(?:out|declarationDir|tsBuildInfoFile|generate|init|clean)/i)
const VITEST = without(/^init$|^-\w*u|^--(?:update|output|json|attachments|coverage\.|typecheck\.)/)

/** Options of the programs behind a project's scripts: "npm run lint -- --fix". */
const SCRIPT = without(/^-u$|^--(?:fix|write|update|out|reporter-out|coverage-dir|scr|config\.)/)
const NPM_RUN_SCRIPTS = 'test build lint tc typecheck'

/** npm takes every option shortened, and some name a program to run, so that only the harmless ones are listed. */
const NPM_OPTION =
  /^-[agsw]$|^--(?:all|depth|global|if-present|include|json|long|omit|parseable|silent|workspaces?)(?:=|$)/

const npmOptions: Test = (args) => {
  const end = args.findIndex(({ text }) => text === '--')
  const own = end < 0 ? args : args.slice(0, end)
  return own.every(({ text }) => !text.startsWith('-') || NPM_OPTION.test(text)) && SCRIPT(args)
}

const GRAPHIFY_LOOK = 'query affected explain path --version'
const GH_LOOK = 'view list status checks diff'

const version = (flags: string): Test => {
  const test = firstIs(flags)
  return (args) => args.length === 1 && test(args)
}

const names = (list: string, test: Test): [string, Test][] => list.split(' ').map((name) => [name, test])

/** Commands that run unasked, without the options that write a file, run a program or change the PC. */
const BASH_ALLOW = new Map<string, Test>([
  ...names('ls dir pwd cat head tail wc echo grep which where diff stat du df whoami cd jq realpath', always),
  ...names('dirname basename readlink uname id ps true false cut tr nl column od type', always),
  ...names('shasum md5 md5sum sha256sum', always),
  ['printf', prints],
  ['test', compares],
  ['lsof', without(/^-D/)],
  ['rg', without(/^--(?:pre|hostname-bin)(?:=|$)/)],
  ['tree', without(/^-[a-zA-Z]*[oR]/)],
  ['sort', without(/^-[a-zA-Z]*o|^--(?:o|co)/)],
  ['file', without(/^-[a-zA-Z]*C|^--c/)],
  ['uniq', operands(1, { valued: /^-[fsw]$/ })],
  ['xxd', operands(1, { valued: /^-[cglos]$/ })],
  ['date', operands(0, { option: /^[-+]./, valued: /^(?:-[dr]|--date)$/, acting: /^-[uRjn]*s|^--s/ })],
  ['hostname', operands(0, { acting: /^-[a-zA-Z]*[Fb]|^--(?:fi|b)/ })],
  ['find', finds],
  ['sed', printsLines],
  ['git', gitLook],
  ['gh', firstIs('pr issue run repo', firstIs(GH_LOOK, without(/^-[a-zA-Z]*w|^--web/)))],
  [
    'npm',
    anyOf(
      firstIs('test t ls outdated why view', npmOptions),
      firstIs('run', firstIs(NPM_RUN_SCRIPTS, npmOptions)),
    ),
  ],
  [
    'pnpm',
    anyOf(
      firstIs('test t tc lint build', SCRIPT),
      firstIs('ls outdated why view', npmOptions),
      firstIs('run', firstIs(NPM_RUN_SCRIPTS, SCRIPT)),
    ),
  ],
  ...names('yarn bun', firstIs('test', SCRIPT)),
  ['npx', anyOf(firstIs('tsc', TSC), firstIs('vitest', VITEST))],
  ['tsc', TSC],
  ['vitest', VITEST],
  [
    'pytest',
    without(
      /^-[a-z]*o|^--(?:basetemp|junit|log-file|override|debug|pastebin|snapshot-update|html|report-log)|^(?:--cov-report=)?[a-z-]+:[^:]/,
    ),
  ],
  ['eslint', without(/^-\w*o|^--(?:fix|init)(?:=|$)|^--(?:output|cache-|suppress|prune)/)],
  [
    'prettier',
    (args) =>
      args.some(({ text }) => text === '--check') && without(/^-\w*w|^--(?:write|plugin|cache-)/)(args),
  ],
  [
    'cargo',
    firstIs('test build check clippy', without(/^--(?:fix|config|target-dir|out-dir|artifact-dir|logfile)/)),
  ],
  [
    'go',
    firstIs(
      'test build vet',
      without(
        /^--?(?:test\.)?(?:o|c|fix|exec|toolexec|vettool|\w*flags|pkgdir|outputdir|trace|\w*profile|\w*logfile|\w*coverdir)(?:=|$)/,
      ),
    ),
  ],
  ['ruff', firstIs('check', without(/^-\w*o|^--(?:fix|add-noqa|output-file|config)/))],
  ['plaud', firstIs('recent today files search file transcript summary me')],
  ['graphify', firstIs(GRAPHIFY_LOOK)],
  // For Python "-v" is no question about its version: it then runs what it is sent.
  ...names('python python3', version('--version -V')),
  ...names('node deno java ruby', version('--version -v -V')),
])

export const bashPieceIsAuto = ([command, ...args]: Piece): boolean =>
  command !== undefined && (BASH_ALLOW.get(command.text)?.(args) ?? false)
