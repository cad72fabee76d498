import { type Block, type Blocks, blocksOf, renderedSize, sizeOf } from './blocks'
import { MAX_UNCUT_SIZE } from './drawn-size'
import { cutLongLists, type LongList } from './long-list'
import { cutLongTable, type LongTable } from './long-table'
import { type PlainText, splitPlainText } from './written'

/**
 * The number of rendered elements in a piece: about one window of text, parsed and laid out between two key presses.
 */
const PIECE_SIZE = 400

/** A long code block, which needs no parser. */
export interface LongCode {
  code: string
  lang: string
}

export type Piece = string | LongTable | LongList | LongCode | PlainText

export interface Pieces {
  pieces: Piece[]
  definitions: Blocks['definitions']
  /** If the text renders many elements for its length, the approximate size of its first piece; otherwise 0. */
  dense: number
}

const NOTES = /^([ \t>*+\-\d.)]*)(?=\[\^[^\]]+\]:)/gm

/** Cuts long Markdown into pieces that together render the same as the whole. */
export const piecesOf = (text: string, size = PIECE_SIZE): Pieces => {
  const { blocks, definitions, hasNotes } = blocksOf(text)
  const whole = sizeOf(blocks)
  const dense = whole > Math.max(60, 0.4 * text.length) ? Math.min(whole, PIECE_SIZE) : 0
  // Footnotes need the whole text in one piece. In a text too large for that, they are shown where they are written.
  if (whole < 2 * size || (hasNotes && whole <= MAX_UNCUT_SIZE)) return { pieces: [text], definitions, dense }
  if (hasNotes) return piecesOf(text.replace(NOTES, '$1\\'), size)

  const pieces: Piece[] = []
  // Go from the last block to the first, and collect blocks until a piece has the wanted size.
  let [end, pieceSize] = [text.length, 0]
  const addPiecesFrom = (start: number, toPieces = (piece: string): Piece[] => [piece]) => {
    if (start < end) pieces.unshift(...toPieces(text.slice(start, end)))
    ;[end, pieceSize] = [start, 0]
  }
  for (const [at, block] of [...blocks.entries()].reverse()) {
    const isLarge = block.size >= size
    if (isLarge) addPiecesFrom(blocks[at + 1]?.start ?? text.length)
    pieceSize += block.size
    if (isLarge) addPiecesFrom(block.start, (piece) => cutBlock(piece, block, size))
    else if (pieceSize >= size) addPiecesFrom(block.start)
  }
  addPiecesFrom(0)
  return { pieces, definitions, dense }
}

const cutBlock = (text: string, { lang, size: blockSize }: Block, size: number): Piece[] => {
  if (lang !== undefined) {
    const [, code = ''] = /^.*\n([\s\S]*?)(?:\n *(?:`{3,}|~{3,})\s*)?$/.exec(text) ?? []
    return [{ code, lang }]
  }
  const parts = cutLongTable(text).flatMap((part): (string | LongTable | LongList)[] =>
    typeof part === 'string' ? cutLongLists(part, size) : [part],
  )
  return parts.flatMap((part): Piece[] =>
    typeof part === 'string' && (parts.length > 1 ? renderedSize(part) : blockSize) > MAX_UNCUT_SIZE
      ? splitPlainText(part)
      : [part],
  )
}
