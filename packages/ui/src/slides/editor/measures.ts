const THUMB_W = 144
const THUMB_NARROW = 88
const NARROW_AT = 900
const FOLD_AT = 560
const LEAST_SCALE = 0.05

export const STAGE_PAD = 8

/** In a narrower editor, a panel beside the stage would make the slide as small as a thumbnail. */
export const PANEL_BELOW_AT = 760

/** An editor of less height, for example one that shares the rail, has no room under the stage. */
const LOW_AT = 520

/** Where the panel and the notes go in an editor of this size; `chosen` is whether the person wants the panel. */
export const layoutOf = (
  { width, height }: { width: number; height: number },
  chosen: boolean | undefined,
) => {
  const narrow = width > 0 && width < PANEL_BELOW_AT
  const low = height > 0 && height < LOW_AT
  return { low, panelOpen: chosen ?? !(narrow && low), panelBelow: narrow && !low }
}

export type StripChoice = 'open' | 'folded'

/** `width` is the editor's; 0 until it has been measured. */
export const stripOf = (width: number, chosen: StripChoice | undefined) => ({
  folded: chosen ? chosen === 'folded' : width > 0 && width < FOLD_AT,
  thumb: width > 0 && width < NARROW_AT ? THUMB_NARROW : THUMB_W,
})

/** The scale at which `w` by `h` fits into the room, with `pad` free on every side. */
export const fitScale = (roomW: number, roomH: number, w: number, h: number, pad: number): number => {
  const scale = Math.min((roomW - 2 * pad) / w, (roomH - 2 * pad) / h)
  return Number.isFinite(scale) && scale > LEAST_SCALE ? scale : LEAST_SCALE
}

/** Returns the same array when nothing moves. */
export const moveItem = <Item>(list: readonly Item[], from: number, to: number): readonly Item[] => {
  const item = list[from]
  if (from === to || item === undefined || list[to] === undefined) return list
  return list.toSpliced(from, 1).toSpliced(to, 0, item)
}
