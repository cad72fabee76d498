import { type Command, type Part, readLine, type Word } from './read-commands'

/** A word as the program probably receives it. */
export interface GuessedWord {
  text: string
  /** `text` is a file pattern, which the shell replaces by file names. */
  pattern: boolean
  /** A part of the word is unknown and missing in `text`. */
  unknown: boolean
}

export interface GuessedCommand {
  args: GuessedWord[]
  /** The operator before the command, such as "|". */
  operatorBefore: string
  /** The files that its redirections read and write. */
  reads: GuessedWord[]
  writes: GuessedWord[]
  /** The texts that its here-documents and here-strings pass to it. */
  input: GuessedWord[]
}

type Variables = (name: string) => string | undefined

const EMPTY: GuessedWord = { text: '', pattern: false, unknown: false }
const UNKNOWN: GuessedWord = { ...EMPTY, unknown: true }
const literal = (text: string): GuessedWord => ({ ...EMPTY, text })

/** Marks where the shell splits an unquoted value into several words. */
const SPLIT = '\0'
const MOST_SHELLS = 4
/** How much joining two texts takes from the budget, in addition to their length. */
const JOIN_COST = 20
/** How much of an `Expansion`'s budget one command uses. */
const COMMAND_COST = 200
const ASSIGNMENT = /^([A-Za-z_]\w*)(\+?)=/
const KEYWORD = /^(?:[!{]|if|then|elif|else|do|while|until)$/
const DECLARES = /^(?:export|declare|typeset|local|readonly)$/
const WRAPPER =
  /^(?:sudo|doas|env|exec|command|builtin|noglob|nohup|time|timeout|nice|ionice|stdbuf|setsid|busybox|caffeinate)$/
const WRAPPER_VALUE = /^(?:-[uCgas]|--(?:unset|chdir|user|signal))$/

export const SHELL = /^(?:sh|bash|zsh|dash|ksh|fish|pwsh|powershell)$/

/** The word without its folder, the extension of a Windows program, and the version that npx accepts. */
export const bareName = (word: string): string =>
  word
    .slice(Math.max(word.lastIndexOf('/'), word.lastIndexOf('\\')) + 1)
    .replace(/^=|(?:\.exe|\.cmd|@(?:[\d^~][^@]*|[a-z]+))$/gi, '')

/** Windows and macOS ignore the case of program names. */
export const programName = (word: string): string => bareName(word).toLowerCase()

/**
 * The program and its arguments, without keywords, assignments and programs such as "sudo" that only start another one.
 */
export const unwrap = <Arg extends { text: string }>(args: readonly Arg[]): Arg[] => {
  const start = args.findIndex(
    ({ text }, index) =>
      !/^(?:-|[\d.]+[smhd]?$|$)/.test(text) &&
      !ASSIGNMENT.test(text) &&
      !KEYWORD.test(text) &&
      !WRAPPER.test(programName(text)) &&
      !WRAPPER_VALUE.test(args[index - 1]?.text ?? ''),
  )
  return start < 0 ? [] : args.slice(start)
}

/** The values of a range such as {a..e}. A range of numbers becomes a file pattern, since it may be long. */
const expandRange = (inner: GuessedWord): GuessedWord[] => {
  const { text } = inner
  if (/^-?\d+\.\.-?\d+(?:\.\.-?\d+)?$/.test(text)) return [{ ...inner, text: '*', pattern: true }]
  if (!/^[!-~]\.\.[!-~](?:\.\.-?\d+)?$/.test(text)) return [{ ...inner, text: `{${text}}` }]
  const [first, last] = [text.charCodeAt(0), text.charCodeAt(3)]
  return Array.from({ length: Math.abs(last - first) + 1 }, (_, step) =>
    literal(String.fromCharCode(first + step * Math.sign(last - first))),
  )
}

class Expansion {
  readonly commands: GuessedCommand[] = []
  /** All values that the line assigns to each variable, the latest first. The shell may skip any of the assignments. */
  private readonly assigned = new Map<string, GuessedWord[]>()

  constructor(
    private readonly variables: Variables,
    /** Lists and variables multiply the number of words, so the work is limited. */
    private budget: number,
    /** Whether the shell splits an unquoted value with spaces into several words. */
    private readonly splits: boolean,
  ) {}

  /** False if the line is too long or too complex. `commands` may then lack some. */
  get complete(): boolean {
    return this.budget >= 0
  }

  addLine(line: string, depth: number): void {
    if (depth > MOST_SHELLS) this.budget = -1 // too deeply nested: give up
    if (!this.complete) return
    const { commands, complete } = readLine(line)
    this.budget -= complete ? commands.length * COMMAND_COST : Number.POSITIVE_INFINITY
    for (const command of commands) {
      if (this.complete && command.words.length + command.redirects.length > 0)
        this.addCommand(command, depth)
    }
  }

  private addCommand({ words, operatorBefore, redirects }: Command, depth: number): void {
    const targets = (operators: RegExp) =>
      redirects.flatMap(({ operator, target }) => (operators.test(operator) ? this.expand(target) : []))
    const [program] = unwrap(words)
    // Words like "A=1" are assignments before the program, and also after "export" and the like.
    let assigns = true
    const args = words.flatMap((word) => {
      if (word === program) assigns = DECLARES.test(word.text)
      return assigns && ASSIGNMENT.test(word.text) ? this.assign(word) : this.expand(word)
    })
    const input = targets(/^<</)
    this.commands.push({ args, operatorBefore, reads: targets(/^<>?$/), writes: targets(/>/), input })

    this.assignByCommand(unwrap(args), input)
    for (const script of scriptsOf(args, input)) this.addLine(script, depth + 1)
  }

  private assignByCommand([program, ...args]: GuessedWord[], input: GuessedWord[]): void {
    const addValues = (name: string, values: GuessedWord[]) => {
      const earlier = this.assigned.get(name) ?? []
      this.budget -= earlier.length + values.length
      if (this.complete) this.assigned.set(name, [...values, ...earlier])
    }
    const [first, second, ...items] = args
    if (program?.text === 'for' && first && second?.text === 'in') this.assigned.set(first.text, items)
    if (program?.text === 'set' && first?.text === '--') {
      for (const [index, value] of args.slice(1).entries()) addValues(String(index + 1), [value])
    }
    // `read` splits its input between the names. Here each name may hold all of it, or something unknown.
    if (program?.text === 'read') for (const { text } of args) addValues(text, [...input, UNKNOWN])
  }

  /** Stores the values of an assignment. Returns only "name=", since a value matters where the variable is used. */
  private assign(word: Word): GuessedWord[] {
    const [start = '', name = '', appends] = ASSIGNMENT.exec(word.text) ?? []
    const earlier = this.assigned.get(name) ?? []
    const values = this.choices(word.parts).map((one) => ({
      ...one,
      text: one.text.slice(start.length).replaceAll(SPLIT, ' '),
    }))
    const now = appends && earlier.length > 0 ? this.join(earlier, values) : values
    this.budget -= earlier.length
    this.assigned.set(name, [...now, ...earlier])
    return [literal(start)]
  }

  /** All words into which the shell may expand this one. */
  private expand({ text, parts, exact }: Word): GuessedWord[] {
    if (exact) return [literal(text)]
    // Expand $PWD to ".": only the caller, which follows "cd", knows the current folder.
    const here = parts[0]?.kind === 'variable' && /^\$(?:PWD|\{PWD\})(?:\/|$)/.test(text)
    return this.choices(here ? [{ kind: 'text', text: '.' }, ...parts.slice(1)] : parts).flatMap((one) =>
      one.text.includes(SPLIT)
        ? one.text.split(SPLIT).flatMap((text) => (text ? { ...one, text } : []))
        : one,
    )
  }

  /** All words that the parts may expand to, through braces and variables. */
  private choices(parts: readonly Part[]): GuessedWord[] {
    const openBraces: { before: GuessedWord[]; items: GuessedWord[] }[] = []
    let current = [EMPTY]
    for (const part of parts) {
      const list = part.kind === 'brace' ? openBraces.at(-1) : undefined
      if (part.kind === 'brace' && part.text === '{') {
        openBraces.push({ before: current, items: [] })
        current = [EMPTY]
      } else if (list && part.text === ',') {
        for (const item of current) list.items.push(item)
        current = [EMPTY]
      } else if (list) {
        openBraces.pop()
        const items = list.items.length > 0 ? list.items.concat(current) : current.flatMap(expandRange)
        current = this.join(list.before, items)
      } else current = this.join(current, this.valuesOf(part))
    }
    return openBraces.length > 0 ? [literal(parts.map(({ text }) => text).join(''))] : current
  }

  /**
   * All values that a part of a word may have. An unquoted variable can also be split into words, or be a file pattern.
   */
  private valuesOf(part: Part): GuessedWord[] {
    if (part.kind === 'computed') return [UNKNOWN]
    if (part.kind !== 'variable') return [{ ...literal(part.text), pattern: part.kind === 'wildcard' }]
    const inherited = this.variables(part.name)
    const values = this.assigned.get(part.name) ?? [inherited === undefined ? UNKNOWN : literal(inherited)]
    const all = part.fallback ? [literal(part.fallback.replace(/['"]/g, '')), ...values] : values
    if (!part.splits || !this.complete) return all
    return all.map(({ text, unknown }) => ({
      text: this.splits ? text.replace(/\s+/g, SPLIT) : text,
      pattern: /[*?[]/.test(text),
      unknown,
    }))
  }

  /** Joins each beginning with each end. */
  private join(beginnings: readonly GuessedWord[], ends: readonly GuessedWord[]): GuessedWord[] {
    const joined: GuessedWord[] = []
    for (const a of beginnings) {
      for (const b of ends) {
        // The first result reuses the text of the beginning; each further one copies it.
        this.budget -= JOIN_COST + b.text.length + (joined.length > 0 ? a.text.length : 0)
        if (!this.complete) return []
        joined.push({
          text: a.text + b.text,
          pattern: a.pattern || b.pattern,
          unknown: a.unknown || b.unknown,
        })
      }
    }
    return joined
  }
}

/** The scripts that a command passes to another shell. */
const scriptsOf = (args: readonly GuessedWord[], input: readonly GuessedWord[]): string[] => {
  const texts = args.map(({ text }) => text)
  const [program, ...rest] = unwrap(args).map(({ text }) => text)
  if (program === 'eval') return [rest.join(' ')]
  const shell = texts.findIndex((text) => SHELL.test(programName(text)))
  if (shell < 0) return []
  const flag = texts.findIndex((text, index) => index > shell && /^-(?=[a-z]*c)[a-z]+$/i.test(text))
  const script = flag < 0 ? undefined : texts.slice(flag).find((text) => !text.startsWith('-'))
  return script === undefined ? input.map(({ text }) => text) : [script]
}

/**
 * The commands that a line probably runs, with lists and variables expanded. Includes those in substitutions and inner
 * shells.
 */
export const guessCommands = (
  line: string,
  variables: Variables,
  /** Whether an unquoted value with spaces becomes several words. PowerShell does not split it. */
  splits = true,
): { commands: GuessedCommand[]; complete: boolean } => {
  const expansion = new Expansion(variables, 200_000 + 4 * line.length, splits)
  expansion.addLine(line, 0)
  return expansion
}
