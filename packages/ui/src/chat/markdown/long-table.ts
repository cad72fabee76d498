import { columnsOf, lineSize, MOST_SIZE } from './drawn-size'

/** A table whose rows are parsed a few at a time. */
export interface LongTable {
  /** The header and the line of dashes below it. */
  head: string
  /** Runs of rows. */
  rows: string[]
}

const MOST_COLUMNS = 500
/** A short row is filled up with empty cells to the width of the header. */
const MOST_FILLED = 10_000
/** Of one run of rows. Each run has the whole table laid out again, so it is larger than other pieces. */
const RUN_SIZE = 1600

/** A heading or a sentence may stand right above a table; a list, a quote or a fence would hold it. */
const INTRO = String.raw`(?:(?:[\p{L}#]|\*\*)[^\n|]*\n)*`
/** Without a bar at its start, a row must not begin anything else. */
const ROW = String.raw`(?:\||(?![\s>#*+\-~<]|\d+[.)]\s)[^\n|]*\|)`
const HEAD = new RegExp(
  String.raw`^(\n*${INTRO})(${ROW}.*\r?\n)(\|?(?: *:?-+:? *\|)+(?: *:?-+:?)? *\r?\n)`,
  'u',
)

const IS_ROW = new RegExp(`^${ROW}`)

const cellCount = (line: string): number =>
  line
    .trim()
    .replace(/\\./g, 'x')
    .replace(/^\||\|$/g, '')
    .split('|').length

/** Takes a long table at the beginning of a piece apart from the text around it. */
export const cutLongTable = (piece: string): (string | LongTable)[] => {
  const [top, intro = '', header = '', dashes = ''] = HEAD.exec(piece) ?? []
  const columns = columnsOf(dashes)
  if (!top || cellCount(header) !== columns || columns > MOST_COLUMNS) return [piece]
  // Only a blank line surely ends a table.
  const [rows = ''] = piece.slice(top.length).split(/^[ \t\r]*$/m, 1)
  const lines = rows.split(/(?<=\n)/)
  const filled = lines.reduce((sum, row) => sum + Math.max(0, columns - cellCount(row)), 0)
  if (filled > MOST_FILLED || !lines.every((row) => IS_ROW.test(row))) return [piece]

  const runs: string[] = []
  let held = Number.POSITIVE_INFINITY
  for (const row of lines.reverse()) {
    const size = columns + lineSize(row)
    if (size > 2 * MOST_SIZE) return [piece]
    if (held + size > RUN_SIZE) {
      runs.unshift('')
      held = 0
    }
    runs[0] = row + runs[0]
    held += size
  }
  const rest = piece.slice(top.length + rows.length)
  return [intro, { head: header + dashes, rows: runs }, rest].filter(
    (one) => typeof one !== 'string' || one.trim(),
  )
}
