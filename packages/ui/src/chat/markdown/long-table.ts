import { columnsOf, lineSize, MAX_UNCUT_SIZE } from './drawn-size'

/** A table whose rows are parsed a few at a time. */
export interface LongTable {
  /** The header and the line of dashes below it. */
  head: string
  /** Each text holds a group of rows. */
  rows: string[]
}

const MAX_COLUMNS = 500
/** A long table whose rows lack more cells than this is shown as plain text. */
const MAX_MISSING_CELLS = 10_000
/**
 * The size of a group of rows, in elements. It is larger than the text's other pieces, since each group causes a new
 * layout of the whole table.
 */
const GROUP_SIZE = 600

/** A heading or a sentence may be directly above a table. A list, a quote or a fence would contain the table. */
const INTRO = String.raw`(?:(?:[\p{L}#]|\*\*)[^\n|]*\n)*`
/** A row without a bar at its start must not look like the beginning of another block. */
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

/** Separates a long table at the beginning of a piece from the text around it. */
export const cutLongTable = (piece: string): (string | LongTable)[] => {
  const [top, intro = '', header = '', dashes = ''] = HEAD.exec(piece) ?? []
  const columns = columnsOf(dashes)
  if (!top || cellCount(header) !== columns || columns > MAX_COLUMNS) return [piece]
  // Only a blank line is certain to end a table.
  const [rows = ''] = piece.slice(top.length).split(/(?<=\n)(?=[ \t\r]*(?:\n|$))/, 1)
  const lines = rows.split(/(?<=\n)/)
  const missingCells = lines.reduce((sum, row) => sum + Math.max(0, columns - cellCount(row)), 0)
  if (missingCells > MAX_MISSING_CELLS || !lines.every((row) => IS_ROW.test(row))) return [piece]

  const groups: string[] = []
  let groupSize = Number.POSITIVE_INFINITY
  for (const row of lines.reverse()) {
    const size = columns + lineSize(row)
    if (size > 2 * MAX_UNCUT_SIZE) return [piece]
    if (groupSize + size > GROUP_SIZE) {
      groups.unshift('')
      groupSize = 0
    }
    groups[0] = row + groups[0]
    groupSize += size
  }
  const rest = piece.slice(top.length + rows.length)
  return [intro, { head: header + dashes, rows: groups }, rest].filter(
    (one) => typeof one !== 'string' || one.trim(),
  )
}
