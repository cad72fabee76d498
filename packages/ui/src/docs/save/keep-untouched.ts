import { lcs } from '@pelmoria/contract'
import { inTimeSlices } from '../time-slices'
import { align } from './align'
import { blocks, type DocBlock } from './blocks'

const BYTE_ORDER_MARK = '\uFEFF'

/** A source block that the editor shows, and the blocks after it that the editor drops, such as link definitions. */
interface Slot {
  block: DocBlock
  unseen: DocBlock[]
}

/** A block of the text to store. */
interface Piece {
  text: string
  type: string
  /** The source blocks that this piece keeps or replaces. */
  place?: { first: DocBlock; last: DocBlock }
  /** Whether `text` was copied from the source, not written by the editor. */
  unchanged: boolean
  /** The editor's own text, used instead if `text` would merge with its new neighbours. */
  rewritten?: string
}

/**
 * Returns the text to store after an edit in the rich editor: blocks without edits keep the source's text, the others
 * get the editor's. `opened` is what the editor wrote right after it had loaded `source`.
 */
export const keepUntouched = async (source: string, opened: string, edited: string): Promise<string> => {
  if (edited === opened) return source
  if (source.startsWith(BYTE_ORDER_MARK))
    return BYTE_ORDER_MARK + (await keepUntouched(source.slice(1), opened, edited))

  const eol = source.includes('\r\n') ? '\r\n' : '\n'
  const sourceBlocks = await blocks(source)
  const [before, after] = [await blocks(opened), await blocks(edited)]
  const dropsEmptyLinks = !before.some(({ unseen }) => unseen)
  const isDropped = ({ type, unseen }: DocBlock) => type === 'definition' || (unseen && dropsEmptyLinks)
  const { leading, slots } = slotsOf(sourceBlocks, isDropped)
  const untouched = new Map(lcs(rawsOf(before), rawsOf(after)).map(([i, j]) => [j, i]))
  const toBefore = await align(after, before)
  const toSlot = await align(
    before,
    slots.map(({ block }) => block),
  )
  const slotOf = (i: number | undefined) => slots[toSlot.get(i ?? -1) ?? -1]

  const pieces: Piece[] = []
  const addedUnseen = new Set<DocBlock>()
  /** Adds source blocks that the editor drops, such as link definitions. */
  const addUnseen = (unseen: DocBlock[]) => {
    const [first, last] = [unseen[0], unseen.at(-1)]
    if (!first || !last) return
    for (const block of unseen) addedUnseen.add(block)
    pieces.push({
      text: source.slice(first.start, last.end),
      type: first.type,
      place: { first, last },
      unchanged: true,
    })
  }

  if (slots.length > 0) addUnseen(leading)
  for await (const [j, { raw, type }] of inTimeSlices(after.entries())) {
    const origin = slotOf(untouched.get(j))
    const slot = origin ?? slotOf(toBefore.get(j))
    const written = raw.replace(/\r?\n/g, eol)
    const place = slot && { first: slot.block, last: slot.block }
    const keepsMarkers = !origin && slot && type === 'list' && isBesideList(slot.block, sourceBlocks)
    if (origin)
      pieces.push({
        text: origin.block.raw,
        type: origin.block.type,
        place,
        unchanged: true,
        rewritten: written,
      })
    else {
      const text = keepsMarkers ? withMarkersOf(slot.block, written) : written
      pieces.push({ text, type, place, unchanged: false, rewritten: written })
    }
    addUnseen(slot?.unseen ?? [])
  }
  const orphans = sourceBlocks.filter((block) => isDropped(block) && !addedUnseen.has(block))
  const [orphan] = orphans
  if (orphan) {
    const gap = orphans.every(({ type }) => type === 'definition') ? eol : eol + eol
    pieces.push({ text: rawsOf(orphans).join(gap), type: orphan.type, unchanged: false })
  }

  const [first, last] = [pieces[0]?.place?.first, pieces.at(-1)?.place?.last]
  const lead = first && first === sourceBlocks[0] ? source.slice(0, first.start) : ''
  const tail = last && last === sourceBlocks.at(-1) && after.length > 0 ? source.slice(last.end) : eol
  const onlyOrphans = pieces.length === 1 && orphans.length > 0
  return (onlyOrphans ? eol + eol : lead) + (await joinPieces(pieces, source, sourceBlocks, eol + eol)) + tail
}

const rawsOf = (list: DocBlock[]): string[] => list.map(({ raw }) => raw)

const slotsOf = (
  sourceBlocks: DocBlock[],
  isDropped: (block: DocBlock) => boolean,
): { leading: DocBlock[]; slots: Slot[] } => {
  const leading: DocBlock[] = []
  const slots: Slot[] = []
  for (const block of sourceBlocks) {
    if (isDropped(block)) (slots.at(-1)?.unseen ?? leading).push(block)
    else slots.push({ block, unseen: [] })
  }
  return { leading, slots }
}

/** Whether another list is next to this one. Two neighbouring lists are separate only because their markers differ. */
const isBesideList = (block: DocBlock, sourceBlocks: DocBlock[]): boolean => {
  const at = sourceBlocks.indexOf(block)
  return block.type === 'list' && [at - 1, at + 1].some((k) => sourceBlocks[k]?.type === 'list')
}

/** The list with the same markers as the source block, such as "*" or "1)". */
const withMarkersOf = ({ raw }: DocBlock, list: string): string => {
  const [, bullet, dot] = /^\s*(?:([-*+])|\d+([.)]))/.exec(raw) ?? []
  return bullet ? list.replace(/^[-*+](?=\s|$)/gm, bullet) : list.replace(/^(\d+)[.)](?=\s|$)/gm, `$1${dot}`)
}

/** Whether the second piece is still a block of its own type when it follows the first after this gap. */
const stayApart = async (first: Piece, gap: string, second: Piece): Promise<boolean> =>
  (await blocks(first.text + gap + second.text)).some(
    ({ start, type }) => start === first.text.length + gap.length && type === second.type,
  )

/**
 * Joins the pieces. Neighbours in the source keep their spacing, others get a blank line. No piece may merge with the
 * one before it.
 */
const joinPieces = async (
  pieces: Piece[],
  source: string,
  sourceBlocks: DocBlock[],
  blankLine: string,
): Promise<string> => {
  const nextInSource = new Map(sourceBlocks.map((block, k) => [block, sourceBlocks[k + 1]]))
  /** The text to put between two pieces; undefined if nothing keeps them apart. */
  const gapBetween = async (first: Piece, second: Piece): Promise<string | undefined> => {
    const [left, right] = [first.place?.last, second.place?.first]
    if (left && right && nextInSource.get(left) === right) {
      const gap = source.slice(left.end, right.start)
      if ((first.unchanged && second.unchanged) || (await stayApart(first, gap, second))) return gap
    }
    return (await stayApart(first, blankLine, second)) ? blankLine : undefined
  }

  /** The gaps before the pieces, as far as chosen. When a piece is rewritten, those beside it are chosen again. */
  const gaps = ['']
  const piecesAroundNextGap = function* () {
    while (gaps.length < pieces.length) yield pieces.slice(gaps.length - 1, gaps.length + 1) as [Piece, Piece]
  }
  for await (const [first, second] of inTimeSlices(piecesAroundNextGap())) {
    const gap = await gapBetween(first, second)
    // `gap` is undefined if not even a blank line keeps the two pieces apart, such as a list and indented text, or an
    // open code fence and anything after it. Then use the editor's text of one of them.
    if (gap !== undefined) gaps.push(gap)
    else if (rewrite(second)) continue
    else if (!rewrite(first)) gaps.push(blankLine)
    else if (gaps.length > 1) gaps.pop()
  }
  return pieces.map(({ text }, k) => gaps[k] + text).join('')
}

/** Replaces a piece's text by the editor's. Returns false if that changes nothing. */
const rewrite = (piece: Piece): boolean => {
  if (piece.rewritten === undefined || piece.rewritten === piece.text) return false
  piece.text = piece.rewritten
  piece.unchanged = false
  return true
}
