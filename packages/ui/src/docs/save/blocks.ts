import type { Nodes, RootContent } from 'mdast'
import remarkParse from 'remark-parse'
import remarkStringify from 'remark-stringify'
import { type Pluggable, unified } from 'unified'
import { cutLongTable, type LongTable } from '../../chat/markdown/long-table'
import { DOC_SYNTAX, STRINGIFY } from '../markdown-settings'
import { inTimeSlices } from '../time-slices'

/** One top-level block of a Markdown text. The blank lines around it belong to no block. */
export interface DocBlock {
  raw: string
  start: number
  end: number
  type: string
  /** The block shows nothing: a link definition, or a paragraph whose links have no text. */
  unseen: boolean
}

const MAX_CACHED_KEYS = 2000

/** The length of a piece in characters, small enough to be parsed between two key presses. */
export const PIECE_LENGTH = 2000
/**
 * A new piece may begin at a visible character after a blank line. It must not begin with a byte-order mark, which the
 * parser would skip.
 */
const FRESH_START = /\n[ \t\r]*\n\S$/

export const markdown = unified()
  .use(remarkParse)
  .use(remarkStringify, STRINGIFY)
  .use(DOC_SYNTAX.map(({ plugin, options }): Pluggable => [plugin, options]))
  .freeze()

const keys = new Map<string, string>()

/** A block's Markdown, parsed and written again with the editor's settings. Equal for blocks that mean the same. */
export const normal = (raw: string): string => {
  let key = keys.get(raw)
  if (key === undefined) {
    key = String(markdown.processSync(raw)).trim()
    if (keys.size > MAX_CACHED_KEYS) keys.clear()
    keys.set(raw, key)
  }
  return key
}

/**
 * The parser's offset leaves out the first line's indentation, but a list's other lines are indented relative to it.
 */
const indentationStart = (text: string, offset: number): number => {
  let start = offset
  while (text[start - 1] === ' ' || text[start - 1] === '\t') start--
  return start
}

interface ParsedPiece {
  text: string
  offset: number
  /** The positions in the nodes are relative to the piece. */
  nodes: RootContent[]
  /** Set if the piece is nothing but a long table. Its cells are not parsed, so the only node is empty. */
  table?: LongTable
}

const startOf = (text: string, { position }: RootContent) =>
  indentationStart(text, position?.start.offset ?? 0)
const endOf = (node: RootContent | undefined) => node?.position?.end.offset ?? 0

const longTableIn = (text: string) => cutLongTable(text).find((part) => typeof part === 'object')

/** The long table at an offset, or directly below a heading or sentence there. */
const longTableAt = (text: string, offset: number): ParsedPiece | undefined => {
  const table = longTableIn(text.slice(offset))
  if (!table) return undefined
  const piece = table.head + table.rows.join('')
  const start = { line: 1, column: 1, offset: 0 }
  const position = { start, end: { ...start, offset: piece.trimEnd().length } }
  return {
    text: piece,
    offset: text.indexOf(table.head, offset),
    nodes: [{ type: 'table', children: [], position }],
    table,
  }
}

/**
 * Parses a text in pieces, since the parser's time grows with the square of the number of lists and tables. The blocks
 * are the same as in one go: each piece ends before the last parsed block that follows a blank line.
 */
export function* parsedPieces(text: string, length = PIECE_LENGTH): Generator<ParsedPiece> {
  let [offset, reach] = [0, length]
  while (offset < text.length) {
    const end = text.indexOf('\n', offset + reach) + 1 || text.length
    const stretch = text.slice(offset, end)
    const nodes = markdown.parse(stretch).children
    if (end === text.length) return yield { text: stretch, offset, nodes }
    const cut = nodes.findLastIndex(
      (node, k) => k > 0 && FRESH_START.test(stretch.slice(endOf(nodes[k - 1]), startOf(stretch, node) + 1)),
    )
    const next = nodes[cut]
    const table = !next && nodes.at(-1)?.type === 'table' ? longTableAt(text, offset) : undefined
    if (next) {
      const piece = stretch.slice(0, startOf(stretch, next))
      yield { text: piece, offset, nodes: nodes.slice(0, cut) }
      offset += piece.length
    } else if (table) {
      const above = text.slice(offset, table.offset)
      if (above) yield { text: above, offset, nodes: markdown.parse(above).children }
      yield table
      offset = table.offset + table.text.length
    }
    reach = next || table ? length : reach * 4
  }
}

const WITHOUT_WORDS = ['paragraph', 'link', 'linkReference', 'strong', 'emphasis', 'delete']

/** Whether the node shows nothing on the page, such as a link definition. */
const isUnseen = (node: Nodes): boolean =>
  node.type === 'definition' ||
  (node.type === 'text' && node.value.trim() === '') ||
  (WITHOUT_WORDS.includes(node.type) && 'children' in node && node.children.every(isUnseen))

/** The blocks of a parsed piece. They must not refer to its nodes: a whole parsed document would stay in memory. */
const blocksOf = ({ text, offset, nodes }: ParsedPiece): DocBlock[] =>
  nodes.map((node, k) => {
    // For an underlined heading right below a definition, the parser reports the definition's start.
    const [reportedStart, previousEnd] = [startOf(text, node), endOf(nodes[k - 1])]
    const start = reportedStart < previousEnd ? text.indexOf('\n', previousEnd) + 1 : reportedStart
    const end = endOf(node)
    return {
      raw: text.slice(start, end),
      start: offset + start,
      end: offset + end,
      type: node.type,
      unseen: isUnseen(node),
    }
  })

/** The blocks of a text, which must not begin with a byte-order mark: the parser's offsets do not count it. */
export const blocks = async (text: string, pieceLength?: number): Promise<DocBlock[]> => {
  const found: DocBlock[][] = []
  for await (const piece of inTimeSlices(parsedPieces(text, pieceLength))) found.push(blocksOf(piece))
  return found.flat()
}

/**
 * The block's normalized Markdown, equal for blocks that mean the same. A long table is normalized a few rows at a
 * time, so that the page stays responsive.
 */
export const keyOf = async ({ raw, type }: DocBlock): Promise<string> => {
  const table = type === 'table' && raw.length > PIECE_LENGTH ? longTableIn(raw) : undefined
  if (!table) return normal(raw)
  const lines: string[] = []
  for await (const rows of inTimeSlices(table.rows)) {
    const [header = '', dashes = '', ...others] = normal(table.head + rows).split('\n')
    lines.push(...(lines.length === 0 ? [header, dashes] : []), ...others)
  }
  return lines.join('\n')
}
