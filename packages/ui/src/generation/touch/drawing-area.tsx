import type { Size } from '@pelmoria/contract'
import { type PointerEvent, type ReactNode, useRef } from 'react'
import { TOUCH } from './texts'
import type { Point } from './touch-edit'

/** What follows the pointer from a press until its release. */
export interface Drag {
  move: (to: Point) => void
  end?: () => void
  /** Cancels the drag. Without it, the drag is moved back to its start. */
  cancel?: () => void
}

/** Starts a drag; `start` gets the pressed point. All points are fractions of the area. */
export type Grab = (event: PointerEvent, start: (at: Point) => Drag) => void

interface Props {
  /** In pixels of the picture. */
  size: Size
  /** Starts a drag for a press that hits no control. */
  onPress?: (at: Point) => Drag
  children: (grab: Grab) => ReactNode
}

const MAX_HEIGHT = 420

/** The picture on which the person edits a node. It captures the pointer, so a drag goes on outside it. */
export const DrawingArea = ({ size: { width, height }, onPress, children }: Props) => {
  const area = useRef<HTMLDivElement>(null)
  const drag = useRef<Drag & { from: Point }>(undefined)

  const pointOf = ({ clientX, clientY }: PointerEvent): Point => {
    const box = area.current?.getBoundingClientRect()
    return box?.width && box.height ? [(clientX - box.x) / box.width, (clientY - box.y) / box.height] : [0, 0]
  }
  /**
   * Cancels the drag when a second finger touches: the person then wants neither to draw nor to move with the first.
   */
  const cancelDrag = () => {
    const { current: dropped } = drag
    drag.current = undefined
    if (dropped?.cancel) dropped.cancel()
    else dropped?.move(dropped.from)
  }
  const grab: Grab = (event, start) => {
    event.stopPropagation()
    if (!event.isPrimary) return cancelDrag()
    if (event.button !== 0) return
    const from = pointOf(event)
    drag.current = { from, ...start(from) }
    try {
      area.current?.setPointerCapture(event.pointerId)
    } catch {} // The pointer has just gone. Only moves outside the area are then lost.
  }
  const end = (event: PointerEvent) => {
    if (!event.isPrimary) return
    drag.current?.end?.()
    drag.current = undefined
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for form controls
    <div
      ref={area}
      role="group"
      aria-label={TOUCH.canvas}
      style={{ width: `min(100%, ${(MAX_HEIGHT * width) / height}px)`, aspectRatio: `${width} / ${height}` }}
      onPointerDown={(event) => (onPress ? grab(event, onPress) : event.isPrimary || cancelDrag())}
      onPointerMove={(event) => event.isPrimary && drag.current?.move(pointOf(event))}
      onPointerUp={end}
      onPointerCancel={end}
      // Clips what extends beyond the picture, so that it does not cover the controls. The margin keeps handles at the
      // edge visible.
      className="relative mx-auto touch-none overflow-clip outline outline-border select-none [overflow-clip-margin:8px]"
    >
      {children(grab)}
    </div>
  )
}
