import { isPattern, namesFiles, type Word } from './read-commands'

/** How a program reads its options, and which of them are harmless. */
export interface Syntax {
  /** Separated by spaces. "-n=" takes a value, attached or as the next word; "--color=?" takes only an attached one. */
  options: string
  /** Other words that are harmless options, such as git's "-20". */
  also?: RegExp
  /** Options that are harmless only with these values. */
  values?: Record<string, RegExp>
  /**
   * Options whose value may be a separate word that begins with "-". For others this is refused, since another version
   * could read that word as an option.
   */
  dashValues?: string
  /** "words": "-abc" is one option, not three. "detached": single letters never have an attached value. */
  style?: 'words' | 'detached'
  /** Options end at the first operand, as in most programs of macOS. */
  inOrder?: boolean
}

export interface Reading<Arg> {
  /** Every option is in the table and has an allowed value. */
  known: boolean
  /** `word` is the argument that contains the value, or the option itself if it has none. */
  options: { name: string; value?: string; word: Arg }[]
  operands: Arg[]
  /** The operands after "--". */
  rest: Arg[]
}

export type OptionReader = <Arg extends { text: string }>(args: readonly Arg[]) => Reading<Arg>

/** Long options must be written out. The meaning of a shortened one depends on the program's version. */
export const optionReader = ({
  options,
  also,
  values,
  dashValues = '',
  style,
  inOrder,
}: Syntax): OptionReader => {
  const takes = new Map(
    options.split(/\s+/).map((one) => [one.replace(/=\??$/, ''), /=\??$/.exec(one)?.[0] ?? '']),
  )
  const takesDash = dashValues.split(' ')

  /** Splits a word such as "-abc" into its options. The last one may have an attached value. */
  const split = (text: string): [name: string, attached?: string][] => {
    if (style === 'words' || text.startsWith('--')) {
      const at = text.indexOf('=')
      return [at < 0 ? [text] : [text.slice(0, at), text.slice(at + 1)]]
    }
    const names: [string, string?][] = []
    for (let at = 1; at < text.length; at++) {
      const name = `-${text[at]}`
      if (takes.get(name) && at + 1 < text.length) return [...names, [name, text.slice(at + 1)]]
      names.push([name])
    }
    return names
  }

  return <Arg extends { text: string }>(args: readonly Arg[]) => {
    const reading: Reading<Arg> = { known: true, options: [], operands: [], rest: [] }
    const words = args.values()
    for (const word of words) {
      if (inOrder && reading.operands.length > 0) reading.operands.push(word)
      else if (word.text === '--') reading.rest = [...words]
      else if (!/^-./s.test(word.text)) reading.operands.push(word)
      else if (also?.test(word.text)) reading.options.push({ name: word.text, word })
      else {
        for (const [name, attached] of split(word.text)) {
          const kind = takes.get(name)
          const next: Arg | undefined =
            kind === '=' && attached === undefined ? words.next().value : undefined
          const value = attached ?? next?.text
          const fits =
            value === undefined
              ? kind !== '='
              : kind !== '' &&
                (values?.[name]?.test(value) ?? true) &&
                (next
                  ? !/^-./s.test(value) || takesDash.includes(name)
                  : style !== 'detached' || name.length > 2)
          reading.known &&= kind !== undefined && fits
          reading.options.push({ name, value, word: next ?? word })
        }
      }
    }
    return reading
  }
}

/** Whether a command with these arguments only reads, or runs the project's own checks. */
export type Test = (args: readonly Word[]) => boolean

/**
 * For programs with dangerous options: every option must be known as harmless, and every word exact. An operand may
 * also be a file pattern, unless a file named like an option, such as "-delete", could match it.
 */
export const harmless = (
  syntax: Syntax | OptionReader,
  allows: (reading: Reading<Word>) => boolean = () => true,
): Test => {
  const read = typeof syntax === 'function' ? syntax : optionReader(syntax)
  return (args) => {
    const reading = read(args)
    return (
      reading.known &&
      reading.options.every(({ word }) => word.exact) &&
      reading.operands.every((word) => word.exact || namesFiles(word)) &&
      reading.rest.every((word) => word.exact || isPattern(word)) &&
      allows(reading)
    )
  }
}

/** Whether the shell passes all operands unchanged, they match `form`, and there are at most `most` of them. */
export const operandsAre =
  (form: RegExp, most = Number.POSITIVE_INFINITY) =>
  ({ operands, rest }: Reading<Word>): boolean =>
    operands.length + rest.length <= most &&
    [...operands, ...rest].every(({ text, exact }) => exact && form.test(text))

export const always = () => true

/** Whether one of the arguments matches. */
export const has =
  (word: RegExp) =>
  (args: readonly string[]): boolean =>
    args.some((arg) => word.test(arg))

export const firstIs =
  (allowed: string, rest: Test = always): Test =>
  ([first, ...args]) =>
    first?.exact === true && allowed.split(' ').includes(first.text) && rest(args)

export const anyOf =
  <Arg>(...tests: ((args: readonly Arg[]) => boolean)[]) =>
  (args: readonly Arg[]): boolean =>
    tests.some((test) => test(args))

/** Map entries that give every name of a space-separated list the same value. */
export const forNames = <Value>(list: string, value: Value): [string, Value][] =>
  list.split(/\s+/).map((name) => [name, value])
