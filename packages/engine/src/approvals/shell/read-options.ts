import { isPattern, namesFiles, type Word } from './shell-words'

/** How a program reads its options, and those of them that are known to be harmless. */
export interface Syntax {
  /** Apart by blanks. "-n=" takes a value, attached or as the next word; "--color=?" only an attached one. */
  options: string
  /** Whole words that are harmless options too, such as git's "-20". */
  also?: RegExp
  /** Options that are harmless with these values only. */
  values?: Record<string, RegExp>
  /** Options whose next word may begin with "-". Elsewhere it may not: another version could take it for an option. */
  dashValues?: string
  /** "words": "-abc" is one option, no cluster. "detached": in a cluster a value is never attached. */
  style?: 'words' | 'detached'
  /** Options end at the first operand, as they do for most programs of macOS. */
  inOrder?: boolean
}

export interface Reading<Arg> {
  /** Every option is in the table, with a value that it may have. */
  known: boolean
  /** `word` is the word that holds the value, or the option itself. */
  options: { name: string; value?: string; word: Arg }[]
  operands: Arg[]
  /** The operands behind "--". */
  rest: Arg[]
}

export type OptionReader = <Arg extends { text: string }>(args: readonly Arg[]) => Reading<Arg>

/** Long options are known by their whole names only; what a shortened one means depends on the version. */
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

  /** The options in one word, the last with what is attached to it. */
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

/** Whether a command with these arguments only looks, or runs the project's own checks. */
export type Test = (args: Word[]) => boolean

/**
 * For a program that has a way to act: every option is known to be harmless and every word is final. Only where an
 * operand stands, a pattern may stand that yields nothing but operands.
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
      reading.options.every(({ word }) => word.final) &&
      reading.operands.every((word) => word.final || namesFiles(word)) &&
      reading.rest.every((word) => word.final || isPattern(word)) &&
      allows(reading)
    )
  }
}

/** All operands are final and of that form, and there are no more than so many. */
export const operandsAre =
  (form: RegExp, most = Number.POSITIVE_INFINITY) =>
  ({ operands, rest }: Reading<Word>): boolean =>
    operands.length + rest.length <= most &&
    [...operands, ...rest].every(({ text, final }) => final && form.test(text))

export const always: Test = () => true

export const firstIs =
  (allowed: string, rest: Test = always): Test =>
  ([first, ...args]) =>
    first?.final === true && allowed.split(' ').includes(first.text) && rest(args)

export const anyOf =
  (...tests: Test[]): Test =>
  (args) =>
    tests.some((test) => test(args))

export const names = <Value>(list: string, value: Value): [string, Value][] =>
  list.split(/\s+/).map((name) => [name, value])
