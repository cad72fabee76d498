import type { DesignFrame, SectionPlaces } from '@pelmoria/contract'
import { type BoardBox, type BoardEntry, boardBounds } from '../whiteboard'
import {
  type Box,
  CARD,
  type Rect,
  SECTION_PAD,
  type Section,
  SYSTEM_KEY,
  sectionKey,
  sectionsOf,
} from './layout/geometry'
import { type Heights, layoutCanvas } from './layout/layout-canvas'

/** The size of the area that says that a whiteboard cannot be read. */
const UNREADABLE: BoardBox = { x: 0, y: 0, w: 640, h: 120 }

export type KeyedRect = Rect & { key: string }
export type BoardSection = KeyedRect & { entry: BoardEntry; bounds: BoardBox }

export interface SceneInput {
  frames: readonly DesignFrame[]
  cards: readonly DesignFrame[]
  boards: readonly BoardEntry[]
  heights: Heights
  shelfHeights: Heights
  saved: SectionPlaces
}

/** Everything on the canvas, with its position. */
export interface Scene extends Pick<SceneInput, 'frames' | 'cards' | 'boards'> {
  frameBoxes: Box[]
  cardBoxes: Box[]
  frameSections: Section[]
  cardGroups: Section[]
  system?: KeyedRect
  boardSections: BoardSection[]
  /** The sections that are not inside another one. */
  topSections: KeyedRect[]
  everything: Rect[]
}

export const sceneOf = ({ frames, cards, boards, heights, shelfHeights, saved }: SceneInput): Scene => {
  const measured = boards.map((entry) => ({
    entry,
    bounds: entry.board ? boardBounds(entry.board) : UNREADABLE,
  }))
  const areas = measured.map(({ entry, bounds }) => ({
    key: entry.file.name,
    w: bounds.w + 2 * SECTION_PAD,
    h: bounds.h + 2 * SECTION_PAD,
  }))
  const layout = layoutCanvas(frames, heights, areas, shelfHeights, {
    system: cards.map((card) => ({ ...card, name: CARD + card.name })),
    saved,
  })

  const frameSections = sectionsOf(layout.boxes)
  const system = layout.system ? { ...layout.system, key: SYSTEM_KEY } : undefined
  const boardSections = layout.areas.flatMap((area, index) => {
    const board = measured[index]
    return board ? { ...area, ...board, key: sectionKey('board', area.key) } : []
  })
  const topSections = [...frameSections, ...(system ? [system] : []), ...boardSections]
  return {
    frames,
    cards,
    boards,
    frameBoxes: layout.boxes,
    cardBoxes: layout.cards,
    frameSections,
    cardGroups: sectionsOf(layout.cards),
    system,
    boardSections,
    topSections,
    everything: [...layout.boxes, ...topSections],
  }
}

/** The item with the latest time; the first of several. */
export const newest = <Item>(items: readonly Item[], timeOf: (item: Item) => number): Item | undefined =>
  items.toSorted((a, b) => timeOf(b) - timeOf(a))[0]
