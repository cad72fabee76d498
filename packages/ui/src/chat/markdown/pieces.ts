import { cutLongTable, type LongTable } from './long-table'

/** About a window full, and little enough to be parsed and laid out between two keys. */
const PIECE_LENGTH = 2500

/** Definitions and footnotes reach across the whole text, and HTML changes how the lines after it read. */
const REACHES_FAR = /^[\s>*+\-\d.)]*(\[.+\]:|<)/
const FENCE = /^( *(?:(?:[*+-]|\d+[.)]) +)*)(`{3,}(?!.*`)|~{3,})(.*)$/
/** After a blank line, such a line may still belong to the list or code above it. */
const MAY_CONTINUE = /^(\s|[*+-](\s|$)|\d+[.)](\s|$))/

/** Cuts long Markdown into pieces that read the same one after another as the whole does. In doubt it stays whole. */
export const piecesOf = (text: string, length = PIECE_LENGTH): (string | LongTable)[] => {
  const starts = text.length < 2 * length ? null : blockStarts(text)
  if (!starts) return [text]
  const pieces: string[] = []
  let end = text.length
  for (const start of starts.reverse()) {
    if (end - start < length) continue
    pieces.unshift(text.slice(start, end))
    end = start
  }
  return [text.slice(0, end), ...pieces].flatMap((piece) => cutLongTable(piece, length))
}

/** Offsets at which a block begins that owes nothing to the text before it; null in doubt. */
const blockStarts = (text: string): number[] | null => {
  const starts: number[] = []
  let fence: { indent: number; marks: string } | undefined
  let offset = 0
  let afterBlank = false
  for (const raw of text.split('\n')) {
    const line = raw.trimEnd()
    const [, before = '', marks, after] = FENCE.exec(line) ?? []
    if (fence) {
      // A fence in a list or quote also ends with that, which only the parser can tell.
      if (line && line.search(/\S/) < fence.indent) return null
      const closes = marks?.startsWith(fence.marks) && !after && /^ *$/.test(before)
      if (closes && before.length === fence.indent) fence = undefined
      else if (closes && before.length < fence.indent + 4) return null
    } else {
      if (REACHES_FAR.test(line)) return null
      if (afterBlank && line && !MAY_CONTINUE.test(line)) starts.push(offset)
      if (marks) fence = { indent: before.length, marks }
    }
    afterBlank = /^[ \t\r]*$/.test(raw)
    offset += raw.length + 1
  }
  return starts
}
