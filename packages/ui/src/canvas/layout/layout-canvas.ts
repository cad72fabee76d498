// Computes the places of everything on the canvas: frames by topic, the design system, and below them the whiteboards.
import type { DesignFrame, SectionPlaces } from '@pelmoria/contract'
import {
  type Box,
  DEFAULT_H,
  GAP,
  LABEL_H,
  type Point,
  type Rect,
  ROW_GAP,
  SECTION_PAD,
  SHELF_GAP,
  SYSTEM_KEY,
  sectionKey,
} from './geometry'
import { areaAt, areTooClose, type Block, CLEAR_X, nearest32, type Places, shelve } from './shelve'

/** The empty band above the design system's cards, which leaves room for the labels of their groups. */
const SYSTEM_TOP = SHELF_GAP

export type LaidFrame = Pick<DesignFrame, 'name' | 'width' | 'group' | 'deck' | 'from'>
/** Heights by node key. */
export type Heights = ReadonlyMap<string, number>

/** A whiteboard's file name, and its size with the section's padding. */
interface BoardArea {
  key: string
  w: number
  h: number
}

interface CanvasLayout {
  /** Each list is in the order of its input. */
  boxes: Box[]
  cards: Box[]
  areas: (BoardArea & Point)[]
  system: Rect | null
}

interface Options {
  /** The design-system cards, named by their node keys. */
  system?: readonly LaidFrame[]
  saved?: SectionPlaces
}

type Topics = Map<string | undefined, LaidFrame[]>

/**
 * `shelfHeights` are used only to choose the width of the rows ("shelves"). The caller freezes them, so that the width
 * stays the same while frames grow.
 */
export const layoutCanvas = (
  frames: readonly LaidFrame[],
  heights: Heights,
  areas: readonly BoardArea[],
  shelfHeights: Heights = new Map(),
  { system: cards = [], saved = {} }: Options = {},
): CanvasLayout => {
  const places = new Map(Object.entries(saved))
  const topics = topicsOf(frames)
  const boardNames = new Set(areas.map(({ key }) => key))
  const blocksAt = (width: number, heights: Heights) => frameBlocks(topics, width, heights, boardNames)

  const trialSystem = systemBlocks(cards, shelfHeights, shelfHeights)
  const systemWidth = trialSystem[0]?.w ?? 0
  const { widest, total } =
    frames.length > 0 ? measureWidths(topics) : { widest: systemWidth, total: systemWidth }
  const width = nearest32(widest, total, (width) => {
    const blocks = blocksAt(width, shelfHeights)
    const own = blocks.filter(({ from }) => !from)
    return shelve([own, blocks].find((some) => some.length > 0) ?? trialSystem, width, { places })
  })

  const blocks = blocksAt(width, heights)
  const topRegion = [...blocks.filter(({ from }) => !from), ...systemBlocks(cards, heights, shelfHeights)]
  const boardRegion = areas.flatMap((area) => [
    boardBlock(area),
    ...blocks.filter(({ from }) => from === area.key),
  ])
  const obstacles = placedAreas([...topRegion, ...boardRegion], places)

  const top = shelve(topRegion, width, { places, obstacles })
  const below =
    topRegion.length > 0
      ? shelve(boardRegion, Math.max(top.w, widestOf(boardRegion)), {
          top: top.h + SHELF_GAP,
          places,
          obstacles,
        })
      : shelve(boardRegion, boardShelfWidth(boardRegion, places), { places, obstacles })

  const boxes = new Map([...below.boxes, ...top.boxes].map((box) => [box.name, box]))
  const boxesOf = (list: readonly LaidFrame[]) => list.flatMap(({ name }) => boxes.get(name) ?? [])
  return {
    boxes: boxesOf(frames),
    cards: boxesOf(cards),
    areas: areas.flatMap(({ key }) => {
      const area = below.areas.get(sectionKey('board', key))
      return area ? { key, ...area } : []
    }),
    system: top.areas.get(SYSTEM_KEY) ?? null,
  }
}

const topicsOf = (frames: readonly LaidFrame[]): Topics => {
  const topics: Topics = new Map()
  for (const frame of frames) {
    const topic = frame.group || frame.deck || undefined
    topics.set(topic, [...(topics.get(topic) ?? []), frame])
  }
  return topics
}

const measureWidths = (topics: Topics) => {
  const widths = [...topics.values()].flat().map(({ width }) => width)
  const total = widths.reduce((sum, width) => sum + width + GAP, ROW_GAP * topics.size)
  return { widest: Math.max(0, ...widths), total }
}

/** Arranges a topic's frames in rows. */
const rowsOf = (
  frames: readonly LaidFrame[],
  shelfWidth: number,
  heights: Heights,
  topic: Pick<Box, 'section' | 'key'>,
): Block => {
  let [x, top, tallest, right] = [0, 0, 0, 0]
  const boxes = frames.map(({ name, width: w }): Box => {
    if (x > 0 && x + w > shelfWidth) [x, top, tallest] = [0, top + LABEL_H + tallest + ROW_GAP, 0]
    const box = { name, x, y: top + LABEL_H, w, h: heights.get(name) ?? DEFAULT_H, ...topic }
    right = Math.max(right, x + w)
    x += w + GAP
    tallest = Math.max(tallest, box.h)
    return box
  })
  return { boxes, w: right, h: top + LABEL_H + tallest }
}

/** Makes a block of each topic's frames. `from` is the whiteboard that they were made from, if it is on the canvas. */
const frameBlocks = (topics: Topics, width: number, heights: Heights, boards: ReadonlySet<string>): Block[] =>
  [...topics].map(([section, frames]) => {
    if (section === undefined) return rowsOf(frames, width, heights, {})
    const key = sectionKey(frames.some(({ group }) => group === section) ? 'design' : 'deck', section)
    const from = frames.find(({ from }) => from && boards.has(from))?.from ?? undefined
    return { ...rowsOf(frames, width, heights, { section, key }), key, from }
  })

/**
 * The design system as one block, or none without cards. Of the heights, only `shelfHeights` affect its width, so that
 * it stays the same while cards grow.
 */
const systemBlocks = (cards: readonly LaidFrame[], heights: Heights, shelfHeights: Heights): Block[] => {
  if (cards.length === 0) return []
  const topics = topicsOf(cards)
  const arrangeTopics = (width: number, heights: Heights) => {
    const groups = [...topics].map(([section, frames]) =>
      rowsOf(frames, width, heights, section ? { section, key: sectionKey('system', section) } : {}),
    )
    return shelve(groups, width)
  }
  const { widest, total } = measureWidths(topics)
  const width = nearest32(widest, total, (width) => arrangeTopics(width, shelfHeights))
  const { boxes, w, h } = arrangeTopics(width, heights)
  return [
    {
      key: SYSTEM_KEY,
      boxes: boxes.map((box) => ({ ...box, x: box.x + SECTION_PAD, y: box.y + SYSTEM_TOP })),
      w: w + 2 * SECTION_PAD,
      h: h + SYSTEM_TOP + SECTION_PAD,
    },
  ]
}

/** An empty block of the whiteboard's size, without the padding that `areaAround` adds. */
const boardBlock = ({ key, w, h }: BoardArea): Block => ({
  key: sectionKey('board', key),
  boxes: [],
  w: Math.max(0, w - 2 * SECTION_PAD),
  h: Math.max(0, h - 1.5 * SECTION_PAD),
})

/**
 * Returns the areas of the blocks that have a place. A block made from a placed whiteboard is put beside it if there is
 * room, and its place is added to `places`.
 */
const placedAreas = (blocks: readonly Block[], places: Map<string, Point>): Rect[] => {
  const pinned = new Map<string, Rect>()
  for (const block of blocks) {
    const place = block.key && places.get(block.key)
    if (block.key && place) pinned.set(block.key, areaAt(block, place))
  }
  for (const block of blocks) {
    const board = block.from && pinned.get(sectionKey('board', block.from))
    if (!board || !block.key || pinned.has(block.key)) continue
    const spot = areaAt(block, { x: board.x + board.w + CLEAR_X, y: board.y })
    if ([...pinned.values()].some((area) => areTooClose(spot, area))) continue
    pinned.set(block.key, spot)
    places.set(block.key, spot)
  }
  return [...pinned.values()]
}

const widestOf = (blocks: readonly Block[]) => Math.max(0, ...blocks.map(({ w }) => w))

/** The shelf width at which the whiteboards' region comes closest to 3:2. */
const boardShelfWidth = (blocks: readonly Block[], places: Places) => {
  const total = blocks.reduce((sum, { w }) => sum + w + ROW_GAP, 0)
  return nearest32(widestOf(blocks), total, (width) => shelve(blocks, width, { places }))
}
