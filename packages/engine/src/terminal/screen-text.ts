import { READ_COPY } from './texts'

const ESCAPE = [
  /\[[0-?]*[ -/]*[@-~]/.source, // control sequence
  // The search for a string's end also stops at the next string's start. Otherwise many unclosed ones would take
  // quadratic time.
  String.raw`\](?:(?!\x1b\]).)*?(?:\x07|\x1b\\)`, // operating-system command
  String.raw`[PX^_](?:(?!\x1b[PX^_]).)*?\x1b\\`, // device control and other strings
  /[()*+]./.source, // character set
  '.?',
].join('|')

/** An escape sequence, or one character. */
const TOKEN = new RegExp(`\\x1b(?:${ESCAPE})|.`, 'gsu')
/**
 * Sequences that move the cursor within its line, or insert or delete characters. Shells use them while a line is
 * edited.
 */
// biome-ignore lint/suspicious/noControlCharactersInRegex: it begins with an escape
const EDIT = /^\x1b\[(\d*)([@CDGJKPX])$/
/** The widest line in which cursor movements are applied. */
const MAX_COLUMNS = 1000

const WIDE =
  /[\u1100-\u115f\u2e80-\u303e\u3041-\u33ff\u3400-\u4dbf\u4e00-\u9fff\ua000-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe4f\uff00-\uff60\uffe0-\uffe6\u{1f300}-\u{1f64f}\u{1f900}-\u{1f9ff}\u{20000}-\u{3fffd}]/u

/** Stands for the right half of a wide character. */
const CONTINUATION = ''

/** The plain text that a line of terminal output finally shows. */
export const screenLine = (line: string): string => {
  const cells: string[] = []
  let cursor = 0
  const write = (character: string) => {
    const written = character >= '\u1100' && WIDE.test(character) ? [character, CONTINUATION] : [character]
    if (cells[cursor] === CONTINUATION) cells[cursor - 1] = ' '
    for (const cell of written) cells[cursor++] = cell
    if (cells[cursor] === CONTINUATION) cells[cursor] = ' '
  }
  /** Applies a control sequence, named by its last letter, to the line. */
  const applyControl = (count: number, letter: string) => {
    const steps = Math.min(count || 1, MAX_COLUMNS)
    const cellsAfterCursor = cells.length - cursor
    const canShift = cellsAfterCursor > 0 && cellsAfterCursor < MAX_COLUMNS
    if (letter === 'C') cursor = Math.max(cursor, Math.min(cursor + steps, MAX_COLUMNS))
    else if (letter === 'D') cursor = Math.max(0, cursor - steps)
    else if (letter === 'G') cursor = steps - 1
    else if (letter === 'P' && canShift) cells.splice(cursor, steps)
    else if (letter === '@' && canShift) cells.splice(cursor, 0, ...Array(steps).fill(' '))
    else if (letter === 'X') cells.fill(' ', cursor, cursor + steps)
    else if (/[JK]/.test(letter) && count === 0) cells.length = Math.min(cells.length, cursor)
    else if (letter === 'K' && count === 2) cells.length = 0
  }

  for (const token of line.match(TOKEN) ?? []) {
    if (token === '\t' || (token >= ' ' && token !== '\x7f')) write(token)
    else if (token === '\r') cursor = 0
    else if (token === '\b') cursor = Math.max(0, cursor - 1)
    else {
      const [, count, letter] = EDIT.exec(token) ?? []
      if (letter) applyControl(Number(count), letter)
    }
  }
  return Array.from(cells, (cell) => cell ?? ' ')
    .join('')
    .trimEnd()
}

/** The text that the newest output shows. Reads from the end, since a day's output would block the engine. */
export const lastLines = (output: string, lines: number, maxChars: number): string => {
  const most = Math.max(1, Math.floor(lines))
  const shown: string[] = []
  let length = -1
  for (const line of output.split('\n').reverse()) {
    const text = screenLine(line)
    if (text === '' && shown.length === 0) continue
    length += 1 + text.length
    if (shown.push(text) >= most || length > maxChars) break
  }
  const last = shown.reverse().join('\n')
  // Do not begin within a surrogate pair: AI services refuse such a text.
  const tail = last.slice(-maxChars).replace(/^[\udc00-\udfff]/, '')
  return length > maxChars ? `${READ_COPY.cut}\n${tail}` : tail
}
