import type { PageBox } from '@pelmoria/contract'
import { distance, type Marked, type Point, rounded, viewBox } from './elements'
import { postToHost } from './host'
import { setSize, setTranslate, translateOf } from './placement'
import type { Selected } from './selection'
import { type DragKind, type Lines, snapBox, targetsOf } from './snapping'

/** The pointer must move this far, so that a double click moves nothing. */
const SLACK = 2
const SNAP_TOLERANCE = 6

/** One drag that moves the selected elements, or resizes a single one. The pressed element snaps to guide lines. */
export class Drag {
  private moved = false
  private readonly box: PageBox
  private readonly lines: Lines
  private readonly items: (Selected & { from: Point })[]

  constructor(
    private readonly kind: DragKind,
    pressed: Marked,
    selected: readonly Selected[],
    private readonly start: Point,
  ) {
    this.box = viewBox(pressed)
    this.lines = targetsOf(
      pressed,
      selected.map(({ element }) => element),
    )
    this.items = selected.map((item) => ({ ...item, from: translateOf(item.element) }))
  }

  /** Handles a pointer move. Returns the guide lines to show, or null while the pointer has hardly moved. */
  update(pointer: Point, snaps: boolean): Lines | null {
    this.moved ||= distance(pointer, this.start) > SLACK
    if (!this.moved) return null
    const { box, kind } = this
    const [dx, dy] = [pointer.x - this.start.x, pointer.y - this.start.y]
    const wanted =
      kind === 'move' ? { ...box, x: box.x + dx, y: box.y + dy } : { ...box, w: box.w + dx, h: box.h + dy }
    const { xs, ys } = snaps ? this.lines : { xs: [], ys: [] }
    const snap = snapBox(wanted, xs, ys, SNAP_TOLERANCE, kind)
    for (const { element, from } of this.items) {
      if (kind === 'move') setTranslate(element, from.x + dx + snap.dx, from.y + dy + snap.dy)
      else setSize(element, wanted.w + snap.dx, wanted.h + snap.dy)
    }
    return snap
  }

  /** Sends the result to the host. A move is the total offset from the element's place in the file. */
  finish(): void {
    if (!this.moved) return
    const items = this.items.map(({ element, at }) => {
      const { x, y, w, h } = rounded({ ...viewBox(element), ...translateOf(element) })
      return { at, edit: this.kind === 'move' ? { move: { x, y } } : { size: { w, h } } }
    })
    const [first] = items
    postToHost(first && items.length === 1 ? { type: 'edit', ...first } : { type: 'edits', items })
  }
}
