// A command line is read twice. `exactCommands` gives its commands only if sh, bash, zsh and fish all read it the same
// way; only these can be allowed by a rule. `guessCommands` reads every line and fills in variables and lists; a guess
// can only be a reason to ask.

/** A part of a word: literal text, or something that the shell replaces. `text` is as written, without quotes. */
export type Part =
  | { kind: 'text' | 'wildcard' | 'brace' | 'computed'; text: string }
  | { kind: 'variable'; text: string; name: string; splits: boolean; fallback?: string }

export interface Word {
  /** The word without quotes. Variables and patterns stay as written. */
  text: string
  parts: Part[]
  /** The program receives exactly `text`. */
  exact: boolean
}

/** One command of a line. Commands are separated by ";", "|", "&&" and line breaks. */
export interface Command {
  words: Word[]
  /** The operator before the command; empty for the first one. */
  operatorBefore: string
  /** Without harmless ones such as "2>&1". The target of a here-document is its text. */
  redirects: { operator: string; target: Word }[]
  source: string
}

const MOST_NESTED = 32
/** The limit of commands and word parts; more would stall the engine. Here-document text does not count. */
const MOST_STEPS = 4000

const BLANKS = /[ \t]+/y
const OPERATOR = /&&|\|[|&]?|[;&\n()]/y
/** "&>" must end its command: plain sh reads the "&" as the end and runs the rest as another command. */
const HARMLESS_REDIRECT_HERE =
  /\d?>(?:[ \t]*\/dev\/null|&\d)(?=[ \t\n;&|]|$)|&>[ \t]*\/dev\/null(?=[ \t]*(?:[\n;&|]|$))/y
const REDIRECT = /(?:\d?(?:<<[<-]?|<[>&]?|>[>|&]?)|&>>?)(?!\()/y
const PLAIN = /(?:@\{[\w-]*\}|[^\s'"`\\$*?[{},()<>;&|])+/y
const QUOTED_PLAIN = /[^"\\$`]+/y
const NAME = /[\p{L}\p{N}_]+|[?!$]/uy
/** zsh evaluates a subscript or a modifier after a variable: $a[1], $a:h. */
const ZSH_SUFFIX = /\[|:[\p{L}&]/uy
const SIMPLE_LIST = /\{[\w./@+,-]*\}/y
const ESCAPE = /\\(?:x([\da-f]{1,2})|u([\da-f]{1,4})|U0{4}([\da-f]{4})|([0-7]{1,3})|(.))/gis

const wordOf = (parts: Part[]): Word => {
  const text = parts.map(({ text }) => text).join('')
  // A single "[" is no file pattern but the program "test".
  return { text, parts, exact: text === '[' || parts.every(({ kind }) => kind === 'text') }
}

/** Decodes the text in $'…'. */
const decodeEscapes = (text: string): string =>
  text.replace(ESCAPE, (_, byte, short, long, octal, other) => {
    if (other) return { n: '\n', t: '\t' }[other as string] ?? other
    return String.fromCharCode(octal ? Number.parseInt(octal, 8) : Number.parseInt(byte ?? short ?? long, 16))
  })

/** In zsh "=name" is the file of a program, and "~-" the previous folder. */
const namesOneFile = ({ text, exact }: Word): boolean => exact && !/^(?:=|~[^/])/.test(text)

/** How agents usually write the message of a commit: "$(cat <<'EOF' … EOF)". */
const QUOTED_TEXT = /\$\(cat <<[ \t]*'(\w+)'\n(?:(?!\1\n).*\n)*\1\n\s*\)/y

const countSubstitutions = (text: string): number => text.match(/`|\$\(/g)?.length ?? 0

/** Parses a line as bash would. */
class LineReader {
  /** The commands in a substitution come before the command that contains it. */
  readonly commands: Command[] = []
  /**
   * Whether the line contains only words, quotes, plain variables, file patterns, lists in braces and harmless
   * redirections.
   */
  exact = true
  private steps = 0
  private at = 0
  private depth = 0
  /** Here-documents whose text starts after the next line break. */
  private hereDocuments: (Command['redirects'][number] & { quoted: boolean })[] = []
  private substitutions: number

  constructor(
    private readonly text: string,
    /** Whether a line may be exact that writes to files with ">", or contains here-documents. */
    private readonly withFiles = false,
  ) {
    this.substitutions = countSubstitutions(text)
    this.readCommands('')
    // A command substitution makes the line inexact even within single quotes, since a few commands evaluate their
    // arguments.
    if (this.substitutions > 0) this.exact = false
  }

  /** False if the line was too long and only its beginning was parsed. */
  get complete(): boolean {
    return this.steps <= MOST_STEPS
  }

  /** Counts a step of the parser. Returns whether there is more text; after too many steps the rest is skipped. */
  private mayContinue(): boolean {
    if (++this.steps > MOST_STEPS) {
      this.exact = false
      this.at = this.text.length
    }
    return this.at < this.text.length
  }

  private consume(token: RegExp): string | undefined {
    token.lastIndex = this.at
    const found = token.exec(this.text)?.[0]
    this.at += found?.length ?? 0
    return found
  }

  private peek(token: RegExp): string | undefined {
    token.lastIndex = this.at
    return token.exec(this.text)?.[0]
  }

  /** Reads the commands up to `closer`, which ends a command substitution, or without one up to the end of the text. */
  private readCommands(closer: '' | ')' | '`'): void {
    let operatorBefore: string = closer && '('
    let groups = 0
    for (;;) {
      const command = this.readCommand(operatorBefore, closer)
      this.commands.push(command)
      const operator = this.consume(OPERATOR)
      if (operator === undefined) this.at++ // skips a closing backquote
      if (operator === undefined || (operator === closer && groups === 0)) return
      if (operator === '(' || operator === ')') {
        this.exact = false
        groups += operator === '(' ? 1 : -1
      }
      // In fish "a&b" is one word.
      if (operator === '&' && this.peek(/[^\s]/y)) this.exact = false
      if (operator === '\n') this.readHereDocuments()
      // A pipe continues after a line break and into a group.
      if (command.words.length > 0 || !isPipe(operatorBefore)) operatorBefore = operator
    }
  }

  private readCommand(operatorBefore: string, closer: string): Command {
    const start = this.at
    const words: Word[] = []
    const redirects: Command['redirects'] = []
    for (this.consume(BLANKS); this.mayContinue(); this.consume(BLANKS)) {
      if (this.consume(HARMLESS_REDIRECT_HERE)) continue
      const operator = this.consume(REDIRECT)?.replace(/^\d/, '')
      if (operator) {
        this.consume(BLANKS)
        const quoted = /['"]/.test(this.text.charAt(this.at))
        const redirect = { operator, target: this.readWord(closer), quoted }
        redirects.push(redirect)
        if (/^<<-?$/.test(operator)) this.hereDocuments.push(redirect)
        this.exact &&= this.withFiles && /^(?:>>?|<<)$/.test(operator) && namesOneFile(redirect.target)
      } else if (this.consume(/#[^\n]*|\\\n/y)) this.exact = false
      else if (this.peek(OPERATOR) || this.text[this.at] === closer) break
      else words.push(this.readWord(closer))
    }
    return { words, operatorBefore, redirects, source: this.text.slice(start, this.at) }
  }

  /** Replaces the end marker in each "<<" redirect by the text of its here-document. */
  private readHereDocuments(): void {
    for (const document of this.hereDocuments.splice(0)) {
      const lines: string[] = []
      for (let line = this.consume(/[^\n]*\n?/y); line; line = this.consume(/[^\n]*\n?/y)) {
        if (line.trim() === document.target.text) break
        lines.push(line)
      }
      const text = lines.join('')
      document.target = wordOf([{ kind: 'text', text }])
      if (this.withFiles && document.quoted) this.substitutions -= countSubstitutions(text)
    }
  }

  private readWord(closer: string): Word {
    const parts: Part[] = []
    const addPart = (kind: 'text' | 'wildcard' | 'brace', text: string) => text && parts.push({ kind, text })
    /** The end of the latest list such as {a,b}. Only braces outside such lists make the line inexact. */
    let listEnd = -1
    let hasBrace = false
    while (this.mayContinue()) {
      if (addPart('text', this.consume(PLAIN) ?? '')) continue
      const char = this.text.charAt(this.at)
      // An array, as in a=(b c).
      if (char === '(' && parts.length === 1 && parts[0]?.text.endsWith('=')) {
        this.exact = false
        addPart('text', (this.consume(/\([^)]*\)?/y) ?? '').replace(/[()'"]/g, ''))
      } else if (this.consume(/[<>]\(/y)) parts.push(this.readSubstitution(')'))
      else if (char === closer || /[ \t\n;&|()<>]/.test(char)) break
      else if (char === '$' || char === '`') parts.push(this.readExpansion(false))
      else if (char === '"') this.readDoubleQuotes(parts)
      else if (char === "'") addPart('text', this.readSingleQuotes())
      else if (char === '\\') addPart('text', this.readEscape())
      else {
        const list = char === '{' ? this.peek(SIMPLE_LIST) : undefined
        if (list && /,|\.\./.test(list)) listEnd = this.at + list.length
        if (/[{}\s]/.test(char) && this.at >= listEnd) this.exact = false
        hasBrace ||= char === '{'
        const isBrace = hasBrace && /[{,}]/.test(char)
        addPart(isBrace ? 'brace' : /[*?[]/.test(char) ? 'wildcard' : 'text', char)
        this.at++
      }
    }
    // Shells disagree whether "12" in "12>/dev/null" is a word.
    const word = wordOf(parts)
    if (this.text[this.at] === '>' && /^\d+$/.test(word.text)) this.exact = false
    return word
  }

  private readSingleQuotes(): string {
    const quoted = this.consume(/'[^']*'?/y) ?? ''
    const isClosed = quoted.length > 1 && quoted.endsWith("'")
    // In fish a backslash before the closing quote keeps the text quoted.
    if (!isClosed || /(?<!\\)(?:\\\\)*\\'$/.test(quoted)) this.exact = false
    return quoted.slice(1, isClosed ? -1 : undefined)
  }

  private readEscape(): string {
    const escaped = this.text.charAt(this.at + 1)
    this.at += 2
    // In fish a backslash gives some letters another meaning.
    if (/^[\w\r\n]?$/.test(escaped)) this.exact = false
    return escaped === '\n' ? '' : escaped
  }

  private readDoubleQuotes(parts: Part[]): void {
    for (this.at++; this.mayContinue(); ) {
      if (this.consume(/"/y)) return
      const text = this.consume(QUOTED_PLAIN) ?? this.consume(/\\.?/sy)
      if (text === undefined) parts.push(this.readExpansion(true))
      else if (/^\\[\r\n]/.test(text)) this.exact = false
      else parts.push({ kind: 'text', text: text.replace(/^\\(["\\$`])/, '$1') })
    }
    this.exact = false
  }

  /** Parses what begins with "$" or a backquote. */
  private readExpansion(quoted: boolean): Part {
    const literal = this.withFiles && quoted ? this.consume(QUOTED_TEXT) : undefined
    if (literal) {
      this.substitutions -= countSubstitutions(literal)
      return { kind: 'text', text: literal }
    }
    if (this.consume(/`/y)) return this.readSubstitution('`')
    if (this.consume(/\$\(/y)) return this.readSubstitution(')')
    this.at++
    const name = this.consume(NAME)
    if (name) {
      if (this.peek(ZSH_SUFFIX)) this.exact = false
      if (name === 'HOME' && this.withFiles) return { kind: 'text', text: '~' }
      return { kind: 'variable', text: `$${name}`, name, splits: !quoted }
    }
    if (this.peek(quoted ? /["\s|)/.,;:\\]/y : /\s|$/y) !== undefined) return { kind: 'text', text: '$' }

    const braced = this.consume(/\{[^}]*\}?/y) ?? ''
    if (!/^\{\w+\}$/.test(braced)) this.exact = false
    const [, inner, all, fallback] = /^\{(\w+)(\[[@*]\])?(?::?[-=+](.*))?\}$/s.exec(braced) ?? []
    if (inner)
      return { kind: 'variable', text: `$${braced}`, name: inner, splits: !quoted || !!all, fallback }
    if (braced || quoted) return { kind: 'computed', text: `$${braced}` }
    const escapes = this.consume(/'(?:[^'\\]|\\.)*'?/sy)
    if (escapes) return { kind: 'text', text: decodeEscapes(escapes.slice(1, -1)) }
    // Bash reads $"…" like "…", but translates it.
    return this.peek(/"/y) ? { kind: 'text', text: '' } : { kind: 'computed', text: '$' }
  }

  private readSubstitution(closer: ')' | '`'): Part {
    this.exact = false
    if (this.depth < MOST_NESTED) {
      this.depth++
      this.readCommands(closer)
      this.depth--
    }
    return { kind: 'computed', text: '$()' }
  }
}

export const isPipe = (operator: string): boolean => operator === '|' || operator === '|&'

/**
 * Parses a line without the outer blanks, which a shell ignores. The lookbehind avoids quadratic time on long runs of
 * blanks.
 */
export const readLine = (line: string, withFiles = false): LineReader =>
  new LineReader(line.replace(/^[ \t\n]+|(?<![ \t\n])[ \t\n]+$/g, ''), withFiles)

/** The commands of a line; null if another shell could read it differently. */
export const exactCommands = (line: string): Command[] | null => {
  const { commands, exact } = readLine(line)
  return exact ? commands : null
}

/** Like `exactCommands`, but the line may also write to files with ">" and ">>", and contain here-documents. */
export const exactCommandsWithFiles = (line: string): Command[] | null => {
  const { commands, exact } = readLine(line, true)
  return exact ? commands : null
}

/** Whether the word is a file pattern without anything else that the shell replaces. */
export const isPattern = ({ parts, exact }: Word): boolean =>
  !exact && parts.every(({ kind }) => kind === 'text' || kind === 'wildcard')

/**
 * A pattern such as "src/*.ts", which expands only to file names. A bare "*" may also expand to a file named "-delete".
 */
export const namesFiles = (word: Word): boolean => isPattern(word) && /^[\p{L}\p{N}_./~]/u.test(word.text)

/** A pattern that expands only to names with a dot or a slash. So it never becomes a subcommand, as "pub*" could. */
export const namesPaths = (word: Word): boolean => isPattern(word) && /^[^[]*[./]/.test(word.text)

const HARMLESS_REDIRECT = new RegExp(
  String.raw`(?<!\\)(?:(?<=\s)|(?!\d))(?:${HARMLESS_REDIRECT_HERE.source})`,
  'g',
)

/** Removes redirections that discard output or join both outputs, as in "2>/dev/null" and "2>&1". */
export const dropHarmlessRedirects = (command: string): string => command.replace(HARMLESS_REDIRECT, '')
