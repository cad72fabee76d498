// Computes the positions of a whiteboard's groups and notes, in canvas pixels at zoom 1.
import type { BoardFile, BoardGroup, BoardNote } from './board-file'
import type { BoardOp, NotePlace } from './board-ops'

export const NOTE_W = 176
export const NOTE_H = 112

const GAP = 16
const GROUP_PAD = 16
const GROUP_HEAD = 36
const GROUP_COLUMNS = 2
const LOOSE_COLUMNS = 4
const BLOCK_GAP = 32
const LOOSE_GAP = 48

type Point = { x: number; y: number }
export type BoardBox = Point & { w: number; h: number }

interface BoardLayout {
  notes: Map<string, Point>
  groups: Map<string, BoardBox>
}

/** A dragged note, or group ("theme"), at its new place. */
export type MovedItem = NotePlace & { type: 'note' | 'theme' }

export const layoutBoard = (board: BoardFile): BoardLayout => {
  const members = (group?: string) => board.notes.filter((note) => note.group === group)
  const { slots, bottom } = shelveGroups(board.groups.map((group) => ({ group, notes: members(group.id) })))

  const loose = members(undefined)
  const looseBox = {
    x: 0,
    y: slots.length > 0 ? bottom + LOOSE_GAP : 0,
    ...gridSize(loose.length, LOOSE_COLUMNS),
  }
  const blocks = slots.map(({ group, box }) => ({
    placed: storedPoint(group) !== undefined,
    box: Object.assign(box, storedPoint(group)),
  }))
  if (loose.some((note) => !storedPoint(note))) blocks.push({ placed: false, box: looseBox })
  separateBoxes(blocks)

  const layout: BoardLayout = { notes: new Map(), groups: new Map() }
  const placeInGrid = (notes: BoardNote[], columns: number, left: number, top: number) => {
    for (const [index, note] of notes.entries()) {
      const x = left + (index % columns) * (NOTE_W + GAP)
      const y = top + Math.floor(index / columns) * (NOTE_H + GAP)
      layout.notes.set(note.id, storedPoint(note) ?? { x, y })
    }
  }
  for (const { group, notes, box } of slots) {
    layout.groups.set(group.id, box)
    placeInGrid(notes, GROUP_COLUMNS, box.x + GROUP_PAD, box.y + GROUP_HEAD)
  }
  placeInGrid(loose, LOOSE_COLUMNS, 0, looseBox.y)
  return layout
}

/** The box around everything. It includes the origin and has room for at least two notes. */
export const boardBounds = (board: BoardFile): BoardBox => {
  const boxes = [{ x: 0, y: 0, w: 2 * NOTE_W, h: NOTE_H }, ...boxesOf(board)]
  const x = Math.min(...boxes.map((box) => box.x))
  const y = Math.min(...boxes.map((box) => box.y))
  return { x, y, w: Math.max(...boxes.map((box) => box.x + box.w)) - x, h: bottomOf(boxes) - y }
}

export const newNotePoint = (board: BoardFile): Point => ({ x: 0, y: bottomOf(boxesOf(board)) + BLOCK_GAP })

/** The operations that save a drag. A group moves those of its notes that have a fixed place. */
export const moveOps = (board: BoardFile, items: readonly MovedItem[]): BoardOp[] => {
  const { groups } = layoutBoard(board)
  const dragged = new Set(items.map(({ id }) => id))
  const ops: BoardOp[] = []
  const places: NotePlace[] = []
  for (const { id, type, x, y } of items) {
    if (type === 'note') places.push({ id, x, y })
    const from = type === 'theme' && groups.get(id)
    if (!from) continue
    ops.push({ op: 'editGroup', id, x, y })
    for (const note of board.notes) {
      const point = note.group === id && !dragged.has(note.id) && storedPoint(note)
      if (point) places.push({ id: note.id, x: point.x + x - from.x, y: point.y + y - from.y })
    }
  }
  return places.length > 0 ? [...ops, { op: 'move', places }] : ops
}

const boxesOf = (board: BoardFile): BoardBox[] => {
  const { notes, groups } = layoutBoard(board)
  return [...[...notes.values()].map((point) => ({ ...point, w: NOTE_W, h: NOTE_H })), ...groups.values()]
}

const bottomOf = (boxes: BoardBox[]) => Math.max(0, ...boxes.map(({ y, h }) => y + h))

const storedPoint = ({ x, y }: Partial<Point>): Point | undefined =>
  x === undefined || y === undefined ? undefined : { x, y }

const gridSize = (count: number, columns: number) => ({
  w: columns * (NOTE_W + GAP) - GAP,
  h: Math.max(1, Math.ceil(count / columns)) * (NOTE_H + GAP) - GAP,
})

/** Reserves an area for each group. The rows of groups together are about 1.5 times as wide as high. */
const shelveGroups = (groups: { group: BoardGroup; notes: BoardNote[] }[]) => {
  const slots = groups.map(({ group, notes }) => {
    const grid = gridSize(notes.length, GROUP_COLUMNS)
    const w = Math.max(group.w ?? 0, grid.w + 2 * GROUP_PAD)
    const h = Math.max(group.h ?? 0, GROUP_HEAD + grid.h + 2 * GROUP_PAD)
    return { group, notes, box: { x: 0, y: 0, w, h } }
  })
  const area = slots.reduce((sum, { box }) => sum + (box.w + BLOCK_GAP) * (box.h + BLOCK_GAP), 0)
  const width = Math.max(Math.sqrt(1.5 * area), ...slots.map(({ box }) => box.w))

  let [x, y, tallest] = [0, 0, 0]
  for (const { box } of slots) {
    if (x > 0 && x + box.w > width) [x, y, tallest] = [0, y + tallest + BLOCK_GAP, 0]
    Object.assign(box, { x, y })
    x += box.w + BLOCK_GAP
    tallest = Math.max(tallest, box.h)
  }
  return { slots, bottom: y + tallest }
}

/** Moves boxes down until none overlaps another. Boxes that the person has placed take precedence. */
const separateBoxes = (blocks: { placed: boolean; box: BoardBox }[]) => {
  const order = blocks.toSorted(
    (a, b) => Number(b.placed) - Number(a.placed) || a.box.y - b.box.y || a.box.x - b.box.x,
  )
  const settled: BoardBox[] = []
  for (const { box } of order) {
    const obstacle = () => settled.find((other) => overlap(box, other))
    for (let other = obstacle(); other; other = obstacle()) box.y = other.y + other.h + BLOCK_GAP
    settled.push(box)
  }
}

const overlap = (a: BoardBox, b: BoardBox) =>
  a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h
