// Changes of the selected elements, as edits of the slide. An empty list means that there is nothing to write.
import { clamp, type DesignEdit, type PageBox, type SelectionItem, type StyleEdit } from '@pelmoria/contract'

/** Makes the edits from the selected elements as last measured. */
export type SelectionChange = (items: readonly SelectionItem[]) => DesignEdit[]

type Placed = Pick<SelectionItem, 'at' | 'x' | 'y' | 'w' | 'h' | 'tx' | 'ty'>

export const ALIGN_KINDS = ['left', 'center', 'right', 'top', 'middle', 'bottom'] as const
type AlignKind = (typeof ALIGN_KINDS)[number]

export const rounded = (n: number, decimals: number): number =>
  Math.round(n * 10 ** decimals) / 10 ** decimals

/** Formats a number for a style value: within the limits, and with at most three decimals. */
export const fmt = (n: number, min = -9999, max = 9999): string =>
  String(rounded(clamp(Number.isFinite(n) ? n : 0, min, max), 3))

/** The value that all items have in common, if any. */
export const shared = <Item, Value>(
  items: readonly Item[],
  get: (item: Item) => Value,
): Value | undefined => {
  const values = items.map(get)
  return values.every((value) => value === values[0]) ? values[0] : undefined
}

export const boxAround = (items: readonly PageBox[]): PageBox => {
  const x = Math.min(...items.map((item) => item.x))
  const y = Math.min(...items.map((item) => item.y))
  const right = Math.max(...items.map((item) => item.x + item.w))
  const bottom = Math.max(...items.map((item) => item.y + item.h))
  return { x, y, w: right - x, h: bottom - y }
}

export const styleEdits = (items: readonly Placed[], style: StyleEdit): DesignEdit[] =>
  items.map(({ at }) => ({ at, edit: { style } }))

/** A move sets the element's whole `translate`. */
const move = ({ at, tx, ty }: Placed, dx: number, dy: number): DesignEdit => ({
  at,
  edit: { move: { x: Math.round(tx + dx), y: Math.round(ty + dy) } },
})

export const moveEdits = (items: readonly Placed[], dx: number, dy: number): DesignEdit[] =>
  dx === 0 && dy === 0 ? [] : items.map((item) => move(item, dx, dy))

/** The items as they are once these edits have moved them. */
export const afterMoves = (
  items: readonly SelectionItem[],
  edits: readonly DesignEdit[],
): readonly SelectionItem[] =>
  items.map((item) => {
    const edit = edits.findLast(({ at, edit }) => at === item.at && 'move' in edit)?.edit
    if (!edit || !('move' in edit)) return item
    const { x: tx, y: ty } = edit.move
    return { ...item, tx, ty, x: item.x + tx - item.tx, y: item.y + ty - item.ty }
  })

const moveAlong = (item: Placed, axis: 'x' | 'y', by: number): DesignEdit[] => {
  if (Math.round(by) === 0) return []
  return [axis === 'x' ? move(item, by, 0) : move(item, 0, by)]
}

const LENGTH = { x: 'w', y: 'h' } as const

/** For each alignment, the axis, and which line of a box is aligned: 0 is its left or top edge, 1 the opposite one. */
const ALIGNED_LINE: Record<AlignKind, [axis: 'x' | 'y', share: number]> = {
  left: ['x', 0],
  center: ['x', 0.5],
  right: ['x', 1],
  top: ['y', 0],
  middle: ['y', 0.5],
  bottom: ['y', 1],
}

export const alignEdits = (
  items: readonly Placed[],
  kind: AlignKind,
  to: 'slide' | 'selection',
  slide: { w: number; h: number },
): DesignEdit[] => {
  const reference = to === 'selection' && items.length > 1 ? boxAround(items) : { x: 0, y: 0, ...slide }
  const [axis, share] = ALIGNED_LINE[kind]
  const lineOf = (box: PageBox) => box[axis] + box[LENGTH[axis]] * share
  return items.flatMap((item) => moveAlong(item, axis, lineOf(reference) - lineOf(item)))
}

/** Makes the gaps between the items equal. The first and the last stay. */
export const distributeEdits = (items: readonly Placed[], axis: 'x' | 'y'): DesignEdit[] => {
  const length = LENGTH[axis]
  const [first, ...between] = items.toSorted((a, b) => a[axis] - b[axis])
  const last = between.pop()
  if (!first || !last) return []
  const filled = items.reduce((sum, item) => sum + item[length], 0)
  const gap = (last[axis] + last[length] - first[axis] - filled) / (items.length - 1)
  let place = first[axis] + first[length] + gap
  return between.flatMap((item) => {
    const by = place - item[axis]
    place += item[length] + gap
    return moveAlong(item, axis, by)
  })
}
