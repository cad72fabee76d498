import type { Word } from './shell-words'

type Test = (args: string[]) => boolean

const without =
  (acting: RegExp): Test =>
  (args) =>
    !args.some((arg) => acting.test(arg))

/** The commands that show history take "--output", which writes a file. */
const shows = without(/^--outp/)

const LISTING_FLAG = /^(?:-a|-r|-v|-vv|--all|--list|-l|--show-current|--get|--get-all|--contains|--merged)$/

const lists: Test = (args) => args.every((arg) => !arg.startsWith('-') || LISTING_FLAG.test(arg))

/** The first word decides; behind another one git may take a flag such as "-l" for a value to store. */
const begins = (first: RegExp, args: string[]): boolean => first.test(args[0] ?? '')

const TESTS = new Map<string, Test>([
  ...['status', 'log', 'diff', 'show', 'rev-parse', 'ls-files', 'blame', 'describe', 'shortlog'].map(
    (name): [string, Test] => [name, shows],
  ),
  // "-O" opens what it finds in a program.
  ['grep', without(/^-[a-zA-Z]*O|^--op/)],
  ['reflog', (args) => shows(args) && !begins(/^(?:expire|delete|drop|write)$/, args)],
  // A name with ":" or "+" would overwrite branches of the person.
  [
    'fetch',
    (args) =>
      args.every((arg) =>
        /^(?:-[apqtv]+|--(?:all|prune|tags|no-tags|quiet|verbose|dry-run|progress)|\w[\w./@-]*)$/.test(arg),
      ),
  ],
  ['branch', (args) => args.every((arg) => LISTING_FLAG.test(arg))],
  [
    'remote',
    (args) =>
      args.length === 0 || (args.length === 1 && args[0] === '-v') || begins(/^(?:show|get-url)$/, args),
  ],
  ['stash', (args) => begins(/^(?:list|show)$/, args) && shows(args)],
  ['tag', (args) => args.length === 0 || (begins(/^(?:-l|--list)$/, args) && lists(args))],
  ['config', (args) => begins(/^(?:--get|--get-all|--list|-l)$/, args) && lists(args)],
])

/** The subcommand and its arguments, behind the options of git itself that only say where to look and how to print. */
const subcommandOf = ([first, ...rest]: string[]): string[] => {
  if (first === '--no-pager') return subcommandOf(rest)
  if (first === '-C') return subcommandOf(rest.slice(1))
  return first === undefined ? [] : [first, ...rest]
}

/** Whether git with these arguments only looks, or fetches what is new without touching the person's branches. */
export const gitLook = (args: Word[]): boolean => {
  if (args.some((arg) => arg.mayBeOption)) return false
  const [subcommand = '', ...rest] = subcommandOf(args.map((arg) => arg.text))
  return TESTS.get(subcommand)?.(rest) ?? false
}
