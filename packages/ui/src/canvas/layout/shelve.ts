// Arranges blocks from left to right on shelves, around those that the person has placed.
import { areaAround, type Box, type Point, type Rect, ROW_GAP, SECTION_PAD, SHELF_GAP } from './geometry'

/** The gaps between two sections on the shelves. */
export const CLEAR_X = ROW_GAP - 2 * SECTION_PAD
const CLEAR_Y = SHELF_GAP - 1.5 * SECTION_PAD

const SEARCH_STEPS = 1000
const MAX_SHELVES = 40

/** A group of boxes that stay together. They are relative to the block's corner. */
export interface Block {
  /** Only a block with a key can have a saved place. */
  key?: string
  boxes: Box[]
  w: number
  h: number
  /** The whiteboard that the block's frames were made from. */
  from?: string
}

interface Shelving {
  boxes: Box[]
  /** The areas of the blocks that have a key. */
  areas: Map<string, Rect>
  /** The total size of the shelves. Blocks that the person has placed do not count. */
  w: number
  h: number
}

/** The top left corners of sections, by key. */
export type Places = ReadonlyMap<string, Point>

interface Surroundings {
  top?: number
  places?: Places
  /** Areas that must stay free. */
  obstacles?: readonly Rect[]
}

/** A block's section, which is the block with its padding, with the top left corner at this point. */
export const areaAt = ({ w, h }: Block, { x, y }: Point): Rect => ({ ...areaAround({ x, y, w, h }), x, y })

export const areTooClose = (a: Rect, b: Rect): boolean =>
  a.x < b.x + b.w + CLEAR_X &&
  b.x < a.x + a.w + CLEAR_X &&
  a.y < b.y + b.h + CLEAR_Y &&
  b.y < a.y + a.h + CLEAR_Y

export const shelve = (
  blocks: readonly Block[],
  width: number,
  { top = 0, places, obstacles = [] }: Surroundings = {},
): Shelving => {
  const shelving: Shelving = { boxes: [], areas: new Map(), w: 0, h: 0 }
  const put = ({ key, boxes, w, h }: Block, x: number, y: number) => {
    for (const box of boxes) shelving.boxes.push({ ...box, x: box.x + x, y: box.y + y })
    if (key !== undefined) shelving.areas.set(key, areaAround({ x, y, w, h }))
  }

  let [x, y, tallest] = [0, top, 0]
  const startShelf = (at: number) => {
    ;[x, y, tallest] = [0, at, 0]
  }
  for (const block of blocks) {
    const place = block.key === undefined ? undefined : places?.get(block.key)
    if (place) {
      put(block, place.x + SECTION_PAD, place.y + SECTION_PAD / 2)
      continue
    }
    const { w, h } = block
    // Move past the areas that must stay free, to the right or onto the next shelf.
    for (let step = 0; step < SEARCH_STEPS; step++) {
      if (x > 0 && x + w > width) startShelf(y + tallest + SHELF_GAP)
      const area = areaAround({ x, y, w, h })
      const obstacle = obstacles.find((other) => areTooClose(area, other))
      if (!obstacle) break
      x = obstacle.x + obstacle.w + CLEAR_X + SECTION_PAD
      if (x + w <= width) continue
      const below = obstacle.y + obstacle.h + CLEAR_Y + SECTION_PAD / 2
      startShelf(tallest > 0 ? y + tallest + SHELF_GAP : Math.max(y + 1, below))
    }
    put(block, x, y)
    shelving.w = Math.max(shelving.w, x + w)
    x += w + ROW_GAP
    tallest = Math.max(tallest, h)
  }
  shelving.h = tallest > 0 ? y + tallest - top : 0
  return shelving
}

/**
 * Tries several shelf widths, and returns the one whose result is closest to 3:2, or the widest of equally good ones.
 */
export const nearest32 = (widest: number, total: number, trial: (width: number) => Shelving): number => {
  const widths = Array.from({ length: MAX_SHELVES }, (_, k) => Math.max(widest, Math.ceil(total / (k + 1))))
  let best = { width: widest, deviation: Number.POSITIVE_INFINITY }
  for (const width of new Set([...widths, widest])) {
    const { w, h } = trial(width)
    const deviation = h === 0 ? 0 : Math.abs(Math.log(w / h / 1.5))
    if (deviation < best.deviation - 1e-9) best = { width, deviation }
  }
  return best.width
}
