import { columnsOf } from './drawn-size'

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
/** Two thousand take about a tenth of a second. */
const CELLS_AT_ONCE = 400

/** A heading or a sentence may stand right above a table; a list, a quote or a fence would hold it. */
const INTRO = String.raw`(?:(?:[\p{L}#]|\*\*)[^\n|]*\n)*`
const HEAD = new RegExp(String.raw`^(\n*${INTRO})(\|.*\r?\n)(\|(?: *:?-+:? *\|)+ *\r?\n)`, 'u')

const cellCount = (line: string): number =>
  line
    .trim()
    .replace(/\\./g, 'x')
    .replace(/^\||\|$/g, '')
    .split('|').length

/** Takes a long table at the beginning of a piece apart from the text around it. */
export const cutLongTable = (piece: string, atOnce = CELLS_AT_ONCE): (string | LongTable)[] => {
  const [top, intro = '', header = '', dashes = ''] = HEAD.exec(piece) ?? []
  const columns = columnsOf(dashes)
  if (!top || cellCount(header) !== columns || columns > MOST_COLUMNS) return [piece]
  const [rows = ''] = piece.slice(top.length - 1).split(/\n(?!\|)/, 1)
  const rest = piece.slice(top.length + rows.length)
  // Only a blank line surely ends a table.
  if (!/^[ \t\r]*(\n|$)/.test(rest)) return [piece]
  const lines = rows.slice(1).split('\n')
  const filled = lines.reduce((sum, row) => sum + Math.max(0, columns - cellCount(row)), 0)
  if (filled > MOST_FILLED) return [piece]

  const runs: string[] = []
  const rowsAtOnce = Math.ceil(atOnce / columns)
  for (let end = lines.length; end > 0; end -= rowsAtOnce)
    runs.unshift(`${lines.slice(Math.max(0, end - rowsAtOnce), end).join('\n')}\n`)
  return [intro, { head: header + dashes, rows: runs }, rest].filter(
    (one) => typeof one !== 'string' || one.trim(),
  )
}
