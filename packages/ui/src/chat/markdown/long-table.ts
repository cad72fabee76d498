/** A table whose rows are parsed a few at a time. */
export interface LongTable {
  /** The header and the line of dashes below it. */
  head: string
  /** Runs of rows. */
  parts: string[]
}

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
export const cutLongTable = (piece: string, length: number): (string | LongTable)[] => {
  const [top, intro = '', header = '', dashes = ''] = HEAD.exec(piece) ?? []
  if (!top || cellCount(header) !== cellCount(dashes)) return [piece]
  const [rows = ''] = piece.slice(top.length - 1).split(/\n(?!\|)/, 1)
  const rest = piece.slice(top.length + rows.length)
  // Only a blank line surely ends a table.
  if (rows.length < 2 * length || !/^[ \t\r]*(\n|$)/.test(rest)) return [piece]

  const parts = ['']
  for (const row of rows.slice(1).split('\n').reverse()) {
    if ((parts[0] ?? '').length >= length) parts.unshift('')
    parts[0] = `${row}\n${parts[0]}`
  }
  return [intro, { head: header + dashes, parts }, rest].filter(
    (one) => typeof one !== 'string' || one.trim(),
  )
}
