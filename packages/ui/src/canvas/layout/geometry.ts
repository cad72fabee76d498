// Canvas units: one is a CSS pixel of a frame's page at zoom 1.
import { clamp, DESIGN_VIEW_HEIGHT } from '@pelmoria/contract'

/** The gap between two frames in a row. */
export const GAP = 120
/** The height of the label above a frame. */
export const LABEL_H = 28
/** The margin around fitted content, in screen pixels. */
export const PAD = 48
export const MIN_Z = 0.05
export const MAX_Z = 2
export const DEFAULT_H = DESIGN_VIEW_HEIGHT
/** The gap between two rows of frames, and between two blocks side by side. */
export const ROW_GAP = 240
/** The gap between two shelves, which are rows of blocks. */
export const SHELF_GAP = 480
export const SECTION_PAD = 48

export const SYSTEM_KEY = 'system'
/** Distinguishes the key of a design-system card from a frame's. */
export const CARD = 'system/'

export type Point = { x: number; y: number }
export type Rect = Point & { w: number; h: number }

/**
 * A frame's rectangle, without the label above it. `section` and `key` are the title and the key of its section, if it
 * has one.
 */
export type Box = Rect & { name: string; section?: string; key?: string }

export type Section = Rect & { title: string; key: string; boxes: Box[] }

type SectionKind = 'design' | 'deck' | 'board' | 'system'

export const sectionKey = (kind: SectionKind, name: string): string => `${kind}:${name}`

export const clampZ = (z: number): number => clamp(z, MIN_Z, MAX_Z)

/** The rectangle around at least one rectangle, with room for a label above. */
const labelledBounds = (rects: readonly Rect[]): Rect => {
  const x = Math.min(...rects.map((rect) => rect.x))
  const y = Math.min(...rects.map((rect) => rect.y)) - LABEL_H
  const right = Math.max(...rects.map((rect) => rect.x + rect.w))
  const bottom = Math.max(...rects.map((rect) => rect.y + rect.h))
  return { x, y, w: right - x, h: bottom - y }
}

/** The outline of the section around a block of frames. */
export const areaAround = ({ x, y, w, h }: Rect): Rect => ({
  x: x - SECTION_PAD,
  y: y - SECTION_PAD / 2,
  w: w + 2 * SECTION_PAD,
  h: h + 1.5 * SECTION_PAD,
})

export const sectionsOf = (boxes: readonly Box[]): Section[] => {
  const topics = new Map<string, { title: string; boxes: Box[] }>()
  for (const box of boxes) {
    if (box.section === undefined) continue
    const key = box.key ?? box.section
    const topic = topics.get(key) ?? { title: box.section, boxes: [] }
    topics.set(key, topic)
    topic.boxes.push(box)
  }
  return [...topics].map(([key, topic]) => ({ ...topic, key, ...areaAround(labelledBounds(topic.boxes)) }))
}

/** The zoom and offset that fit the rectangles into the viewport, beginning at its top left corner. */
export const fitView = (rects: readonly Rect[], width: number, height: number): Point & { z: number } => {
  if (rects.length === 0 || width <= 0 || height <= 0) return { z: 1, x: PAD, y: PAD }
  const { x, y, w, h } = labelledBounds(rects)
  const z = clampZ(Math.min((width - 2 * PAD) / w, (height - 2 * PAD) / h))
  return { z, x: PAD - x * z, y: PAD - y * z }
}
