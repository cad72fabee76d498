/** One word of a command, as far as the text alone can tell what the program will get. */
export interface Word {
  /** The word without its quotes; variables and patterns stand as written. */
  text: string
  /** It holds a variable, a file pattern or a list in braces, so the program gets another text. */
  expands: boolean
  /** What it becomes may be an option, as "*" does in a folder with a file called "-delete". */
  mayBeOption: boolean
}

// What is not named here makes the command ask: redirections, parentheses, comments, open quotes, expansions that
// compute. The text must mean the same in bash, zsh and fish, which disagree about backslashes before letters and
// about a backslash at the end of single quotes.
const VARIABLE = String.raw`\$(?:\w+(?![\w[])|\{\w+\}|[?!$](?!\[))`
const TOKEN = new RegExp(
  [
    String.raw`(?<blanks>[ \t]+)`,
    String.raw`(?<end>&&|\|\||[;&|\n])`,
    String.raw`'(?<single>(?:[^'\\]|\\[^'])*)'`,
    String.raw`"(?<double>(?:[^"\\$]|\\[^\r\n]|${VARIABLE}|\$(?=["\s|)/.,;:\\]))*)"`,
    String.raw`\\(?<escaped>[^\w\r\n])`,
    `(?<variable>${VARIABLE})`,
    String.raw`(?<list>\{[\w./@+-]*(?:,|\.\.)[\w./@+,-]*\})`,
    '(?<pattern>[*?[])',
    // Braces without a list stay as they are: git has names such as "@{u}" and "stash@{0}".
    String.raw`(?<plain>@\{[\w-]*\}|\$(?=\s|$)|[^\s'"\\$*?[{}()<>;&|]+)`,
  ].join('|'),
  'uy',
)

/** One command of a command line: what stands between ";", "|", "&&" and line breaks. */
export type Piece = Word[]

/** The pieces of a command line; null when it cannot be read with certainty. */
export const readPieces = (command: string): Piece[] | null => {
  // In single quotes too: a few commands compute with the text of their arguments.
  if (/`|\$\(/.test(command)) return null

  const text = command.replace(/^[ \t\n]+|(?<![ \t\n])[ \t\n]+$/g, '')
  const pieces: Piece[] = [[]]
  let word: Word | null = null
  TOKEN.lastIndex = 0
  while (TOKEN.lastIndex < text.length) {
    const token = TOKEN.exec(text)?.groups
    if (!token || (!word && token.plain?.startsWith('#'))) return null

    if (token.end) pieces.push([])
    if (token.end || token.blanks) {
      word = null
    } else {
      if (!word) {
        word = { text: '', expands: false, mayBeOption: false }
        pieces.at(-1)?.push(word)
      }
      extend(word, token)
    }
  }
  return pieces
}

const extend = (word: Word, { single, double, escaped, variable, list, pattern, plain }: Token): void => {
  const spreads = variable ?? list
  if (spreads || pattern || /\$[\w{?!$]/.test(double?.replace(/\\./gs, '') ?? '')) word.expands = true
  const unescaped = double?.replace(/\\(["\\$])/g, '$1')
  word.text += single ?? unescaped ?? escaped ?? spreads ?? pattern ?? plain ?? ''
  if (spreads || (word.expands && /^[-$*?[]/.test(word.text))) word.mayBeOption = true
}

type Token = Record<string, string | undefined>

/** The words of a single command, when the text alone says what the program gets; else null. */
export const simpleWords = (command: string): string[] | null => {
  const [words, ...more] = readPieces(command) ?? []
  if (!words?.length || more.length > 0 || words.some((word) => word.mayBeOption)) return null
  return words.map((word) => word.text)
}

// Blanks are not line breaks here: after one a new command begins. A backslash before would make it plain text. "&>"
// must end its command, since a plain sh takes the "&" as the end and runs the rest.
const HARMLESS_REDIRECT =
  /(?:(?<=[^\\][ \t])\d|(?<!\\))>(?:[ \t]*\/dev\/null|&\d)(?=[ \t\n;&|]|$)|(?<!\\)&>[ \t]*\/dev\/null(?=[ \t]*(?:[\n;&|]|$))/g

/** Removes what sends output to nowhere or joins the two outputs, as in "2>/dev/null" and "2>&1". */
export const dropHarmlessRedirects = (command: string): string => command.replace(HARMLESS_REDIRECT, '')
