// The canvas around a design can also be panned and zoomed while the pointer is over the design.

import { type Point, targetOf } from './elements'
import { postToHost } from './host'

/** After a scroll reaches its end, the wheel does not move the canvas for this long. */
const REST_MS = 300
const LINE_PX = 20
/** A trackpad reports a pinch as a wheel event: this much per natural logarithm of the zoom factor. */
const PINCH_WHEEL = 100

/** Whether the element can still scroll in this direction. */
const canScroll = (element: Element, dx: number, dy: number): boolean => {
  const { overflowX, overflowY } = getComputedStyle(element)
  const isScrollable = (overflow: string) =>
    element === document.scrollingElement ? !/hidden|clip/.test(overflow) : /auto|scroll/.test(overflow)
  const hasRoom = (by: number, at: number, view: number, all: number) =>
    by < 0 ? at > 0 : at + view < all - 1
  return Math.abs(dx) > Math.abs(dy)
    ? isScrollable(overflowX) && hasRoom(dx, element.scrollLeft, element.clientWidth, element.scrollWidth)
    : isScrollable(overflowY) && hasRoom(dy, element.scrollTop, element.clientHeight, element.scrollHeight)
}

/** Sends wheel events to the host, except those that scroll an element of the design. */
const forwardWheel = () => {
  let scrolledAt = Number.NEGATIVE_INFINITY
  const onWheel = (event: WheelEvent) => {
    const { timeStamp, shiftKey, clientX: x, clientY: y } = event
    const unit = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? LINE_PX : 1
    const delta = [event.deltaX * unit, event.deltaY * unit] as const
    const [dx, dy] = shiftKey && delta[0] === 0 ? [delta[1], 0] : delta
    const zooms = event.ctrlKey || event.metaKey
    if (!zooms) {
      for (let element = targetOf(event); element; element = element.parentElement)
        if (canScroll(element, dx, dy)) scrolledAt = timeStamp
      if (timeStamp - scrolledAt < REST_MS) return
    }
    event.preventDefault()
    postToHost({ type: 'wheel', dx, dy, zooms, x, y })
  }
  addEventListener('wheel', onWheel, { passive: false })
}

/** Two fingers pan and zoom the canvas; one finger uses the design. */
const forwardTouches = () => {
  // In screen coordinates, since the design moves under the fingers.
  const fingers = new Map<number, Point>()
  const measureFingers = () => {
    const [a = { x: 0, y: 0 }, b = a] = fingers.values()
    return { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2, spread: Math.hypot(a.x - b.x, a.y - b.y) }
  }
  const trackFinger = (event: PointerEvent) => {
    const { pointerId, pointerType, type, clientX: x, clientY: y } = event
    if (pointerType !== 'touch' || !document.documentElement.matches('[data-pmx-gestures]')) return
    if (type === 'pointerup' || type === 'pointercancel') return void fingers.delete(pointerId)
    const before = measureFingers()
    fingers.set(pointerId, { x: event.screenX, y: event.screenY })
    if (type === 'pointerdown' || fingers.size !== 2) return
    const now = measureFingers()
    postToHost({ type: 'wheel', dx: before.x - now.x, dy: before.y - now.y, zooms: false, x, y })
    const factor = Math.max(1, now.spread) / Math.max(1, before.spread)
    postToHost({ type: 'wheel', dx: 0, dy: -PINCH_WHEEL * Math.log(factor), zooms: true, x, y })
  }
  for (const type of ['pointerdown', 'pointermove', 'pointerup', 'pointercancel'] as const)
    addEventListener(type, trackFinger, true)
}

export const forwardMoves = () => {
  forwardWheel()
  forwardTouches()
}
