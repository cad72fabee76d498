/*
 * Turns pointer and mouse events on a design into a selection, drags and text editing, and reports
 * the results to the host. A press selects at once or begins a gesture, which later moves update
 * and the release completes. The gesture lives in shared fields, so `isBusy`, `move` and `release`
 * agree on what is under way. Guide lines are drawn as the pointer moves, but the hover box,
 * outlines and marquee appear only when a caller runs `draw`.
 */
import { clamp } from '@pelmoria/contract'
import { info } from './describe'
import { Drag } from './drag'
import {
  allMarked,
  boxBetween,
  capturePointer,
  distance,
  isBackdrop,
  liesInside,
  type Marked,
  nearestMarked,
  onlyText,
  type Point,
  pointOf,
  swallow,
  targetOf,
  viewBox,
} from './elements'
import { postToHost } from './host'
import type { Overlays } from './overlays'
import { setTranslate, translateOf } from './placement'
import { outermostElements, type Selected } from './selection'
import type { TextEditor } from './text-editor'
import type { Tool } from './tool'

/**
 * The distance must exceed this, so a movement of exactly 4 still counts as a plain press.
 */
const MARQUEE_SLACK = 4
const MAX_NUDGE = 100

interface Marquee {
  start: Point
  end: Point
  /** Whether the pointer has moved far enough for a drag. */
  hasStarted: boolean
  /** Whether to add to the selection instead of replacing it. */
  add: boolean
  /** The pressed element, if it covers the whole page. It is selected by a press without a drag. */
  fallback: Marked | null
  hit: Element | null
}

/** Edit mode: select, move, resize and edit texts. With `touch`, a press only selects one element. */
export class EditTool implements Tool {
  private selection: Selected[] = []
  /**
   * Can be an element without a mark, because `move` falls back to the raw event target.
   */
  private hovered: Element | null = null
  private drag: Drag | undefined
  private marquee: Marquee | undefined

  constructor(
    private readonly overlays: Overlays,
    private readonly text: TextEditor,
    private readonly touch: boolean,
  ) {}

  /** Whether the person is dragging or typing. */
  get isBusy(): boolean {
    return Boolean(this.drag || this.marquee || this.text.active)
  }

  get selected(): Marked[] {
    return this.selection.map(({ element }) => element)
  }

  /**
   * Accepts null so that callers can pass a failed lookup directly. `[null]` leaves nothing
   * selected, and the host still gets a report.
   */
  select(elements: (Marked | null)[]): void {
    this.selection = outermostElements(elements)
    this.report()
  }

  /**
   * Boxes and styles are measured at the time of the call, so a later change of layout needs a new
   * report.
   */
  report(): void {
    postToHost({
      type: 'selection',
      items: this.selection.map(({ element, at }) => info(element, at)),
    })
  }

  /**
   * Limits each axis separately: a `dx` of 250 moves the elements by 100. It sends nothing to the
   * host.
   */
  nudge(dx: number, dy: number): void {
    const step = (by: number) => clamp(by, -MAX_NUDGE, MAX_NUDGE)
    for (const element of this.selected) {
      const { x, y } = translateOf(element)
      setTranslate(element, x + step(dx), y + step(dy))
    }
  }

  startText(element: Marked | null): void {
    // The browser cannot edit text inside an SVG in place.
    if (!(element instanceof HTMLElement) || !onlyText(element)) {
      postToHost({ type: 'edit-miss', text: true })
      return
    }
    // An empty selection is not cleared again, which spares the host a needless message.
    if (this.selection.length > 0) this.select([])
    this.text.start(element)
  }

  draw(): void {
    const { overlays, hovered, selected, marquee } = this
    const showsHover = hovered && !selected.includes(hovered as Marked) && !this.text.active
    overlays.drawHover(showsHover ? viewBox(hovered) : null)
    overlays.drawOutlines(selected.map(viewBox), !this.touch && selected.length === 1)
    overlays.drawMarquee(marquee?.hasStarted ? boxBetween(marquee.start, marquee.end) : null)
  }

  press(event: PointerEvent): void {
    if (this.text.contains(event)) return
    swallow(event)
    this.text.finish(true)
    const element = nearestMarked(event)
    if (this.touch) this.select(element && !isBackdrop(element) ? [element] : [])
    else if (event.button === 0) this.beginGesture(event, element)
  }

  /**
   * The order of the cases matters. The overlay's own parts come first, and a backdrop begins a
   * marquee unless it is already selected, in which case it can be dragged. Shift toggles an
   * element and begins no drag.
   */
  private beginGesture(event: PointerEvent, element: Marked | null): void {
    window.focus() // The press was swallowed, so it does not focus this page by itself.
    const { selected } = this
    const [start, hit] = [pointOf(event), targetOf(event)]
    const isSelected = element !== null && selected.includes(element)
    if (this.overlays.owns(hit) && selected[0]) {
      this.drag = new Drag('size', selected[0], this.selection, start)
    } else if (!element || (!isSelected && isBackdrop(element))) {
      this.marquee = { start, end: start, hasStarted: false, add: event.shiftKey, fallback: element, hit }
    } else if (event.shiftKey) {
      this.select(isSelected ? selected.filter((other) => other !== element) : [...selected, element])
    } else {
      // Pressing a selected element keeps the others, so they all move together. The selection
      // must change before the drag is created, since `Drag` copies it.
      if (!isSelected) this.select([element])
      this.drag = new Drag('move', element, this.selection, start)
    }
  }

  move(event: PointerEvent): void {
    // The button may have been released outside this page, which causes no event here.
    if (event.buttons === 0) this.cancel()
    // Read after the possible `cancel()`, so a gesture that was just dropped is not continued.
    const { drag, marquee } = this
    if (drag) {
      const guides = drag.update(pointOf(event), !event.altKey)
      if (!guides) return
      capturePointer(event)
      this.overlays.drawGuides(guides.xs, guides.ys)
    } else if (marquee) {
      marquee.end = pointOf(event)
      // Stays true once set: moving 5 away and then back to 1 is still a marquee.
      marquee.hasStarted ||= distance(marquee.start, marquee.end) > MARQUEE_SLACK
      if (marquee.hasStarted) capturePointer(event)
    } else if (!this.touch && !this.text.active && !this.overlays.owns(targetOf(event))) {
      this.hovered = nearestMarked(event) ?? targetOf(event)
    }
  }

  release(event: PointerEvent): void {
    // These copies outlive `cancel()`, which clears the fields before the result is applied.
    const { drag, marquee } = this
    if (!drag && !marquee) return
    swallow(event)
    this.cancel()
    if (marquee) this.selectBy(marquee)
    drag?.finish()
  }

  private selectBy({ start, end, hasStarted, add, fallback, hit }: Marquee): void {
    const box = boxBetween(start, end)
    // A press without a drag yields the fallback. If that is null, the selection is emptied, or
    // kept as it was when `add` is set.
    const found = hasStarted ? allMarked().filter((element) => liesInside(element, box)) : [fallback]
    const drawnByScript =
      !hasStarted && !fallback && hit !== document.body && hit !== document.documentElement
    if (drawnByScript) postToHost({ type: 'edit-miss', text: false })
    this.select([...(add ? this.selected : []), ...found])
  }

  click(event: MouseEvent): void {
    if (!this.text.contains(event)) swallow(event)
  }

  doubleClick(event: MouseEvent): void {
    if (this.text.contains(event)) return
    swallow(event)
    if (!this.touch) this.startText(nearestMarked(event))
  }

  leave(): void {
    this.hovered = null
  }

  cancel(): void {
    this.drag = undefined
    this.marquee = undefined
    this.overlays.drawGuides()
  }
}
