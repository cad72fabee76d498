/*
 * Turns pointer events into either a picked element or a marked region, and reports it. A press
 * opens a possible region, a long enough move starts it, and the release reports it. If it never
 * started, the click that follows picks its target instead. `draw` only shows the current state,
 * so it has to run after each event.
 */
import { reportPicked, reportRegion } from './describe'
import {
  boxBetween,
  capturePointer,
  distance,
  type Point,
  pointOf,
  swallow,
  targetOf,
  viewBox,
} from './elements'
import type { Overlays } from './overlays'
import type { Tool } from './tool'

const REGION_SLACK = 8

/** Pick mode: a click picks an element, a drag marks a region. */
export class PickTool implements Tool {
  private hovered: Element | null = null
  private picked: Element | null = null
  private region: { start: Point; end: Point; hasStarted: boolean } | undefined
  private regionJustEnded = false

  constructor(private readonly overlays: Overlays) {}

  draw(): void {
    // A picked element keeps its frame, whatever the pointer passes over afterwards.
    const element = this.picked ?? this.hovered
    const { region } = this
    this.overlays.drawHover(
      region?.hasStarted ? boxBetween(region.start, region.end) : element && viewBox(element),
    )
  }

  press(event: PointerEvent): void {
    if (event.button === 0) this.region = { start: pointOf(event), end: pointOf(event), hasStarted: false }
  }

  move(event: PointerEvent): void {
    // With no button down, a region left over from a missed release must not continue.
    if (event.buttons === 0) this.region = undefined
    const { region } = this
    if (region) {
      region.end = pointOf(event)
      // Once started, a drag stays one even if it returns to its start. 5 right and 3 down make 8,
      // still a click; 5 and 4 make 9, a region.
      region.hasStarted ||= distance(region.start, region.end) > REGION_SLACK
    }
    if (region?.hasStarted) capturePointer(event)
    else this.hovered = targetOf(event)
  }

  release(event: PointerEvent): void {
    const { region } = this
    this.region = undefined
    if (!region?.hasStarted) return
    swallow(event)
    reportRegion(boxBetween(region.start, region.end))
    // The browser still sends a click after this drag.
    this.regionJustEnded = true
    // The timer runs after that click. It also clears the flag if no click comes, so that the next
    // real one still picks.
    setTimeout(() => {
      this.regionJustEnded = false
    })
  }

  click(event: MouseEvent): void {
    swallow(event)
    const element = targetOf(event)
    if (this.regionJustEnded || !element) return
    this.picked = element
    reportPicked(element)
  }

  doubleClick(event: MouseEvent): void {
    swallow(event)
  }

  leave(): void {
    this.hovered = null
  }

  cancel(): void {
    this.region = undefined
  }
}
