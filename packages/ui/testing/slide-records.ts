import type { DesignFrame, SelectionItem } from '@pelmoria/contract'

export const slideOf = (name: string, html: string, updatedAt: number): DesignFrame => ({
  name,
  html,
  updatedAt,
  width: 1920,
  height: 1080,
  deck: 'q3',
  group: null,
  transition: null,
  from: null,
  hidden: false,
  comments: [],
})

/** A selected element with only the fields that moves and alignments use. */
export const itemAt = (at: number, more: Partial<SelectionItem> = {}) =>
  ({ at, x: 0, y: 0, w: 100, h: 100, tx: 0, ty: 0, ...more }) as SelectionItem

export const movedTo = (at: number, x: number, y: number) => ({ at, edit: { move: { x, y } } })
