import { has } from './read-options'

/**
 * Whether the words after a program's name make it dangerous. `input`: the texts that it reads, as far as the line
 * contains them.
 */
export type ArgumentTest = (args: readonly string[], input?: readonly string[]) => boolean

/** Programs by name, each with a test of its arguments. */
export type Programs = readonly [program: RegExp, ArgumentTest][]

/** Matches the names of a list that is separated by spaces. */
export const named = (list: string): RegExp => new RegExp(`^(?:${list.split(/\s+/).join('|')})$`)

/**
 * Matches one of the letters, alone or among others such as "-xf", or one of the long options, which may be shortened.
 */
export const hasOption = (letters: string, ...names: string[]): ArgumentTest => {
  const short = new RegExp(`^-[a-zA-Z\\d]*[${letters}]`)
  return (args) =>
    args.some((arg) => {
      const [long] = /^--[a-z][a-z-]*/.exec(arg) ?? []
      return long ? names.some((name) => name.startsWith(long)) : short.test(arg)
    })
}

/** Options with a value that may stand before the subcommand, as in "gh -R a/b pr merge". */
const TAKES_VALUE =
  /^(?:-[RceCnw]|--(?:repo|config|env|cwd|prefix|workspace|filter|project|profile|region|namespace|context))$/

/** Tests the words that name the subcommand, such as "pr merge", without the options between them. */
export const subcommand =
  (names: RegExp): ArgumentTest =>
  (args) => {
    const end = args.indexOf('--')
    const own = end < 0 ? args : args.slice(0, end)
    const words = own.filter((arg, index) => /^[^-]/.test(arg) && !TAKES_VALUE.test(own[index - 1] ?? ''))
    return names.test(words.join(' '))
  }

export const allOf =
  (...tests: ArgumentTest[]): ArgumentTest =>
  (args) =>
    tests.every((test) => test(args))

export const not =
  (test: ArgumentTest): ArgumentTest =>
  (args) =>
    !test(args)

/** Whether the command only shows what it would do. */
export const isRehearsal: ArgumentTest = has(/^--(?:dry-?run(?:=(?:client|server|true))?|help)$/)
