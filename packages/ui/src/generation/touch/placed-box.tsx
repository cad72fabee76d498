import { type Box, clamp, type Size } from '@pelmoria/contract'
import type { KeyboardEvent } from 'react'
import { ARROWS } from '../../kit/arrows'
import type { Grab } from './drawing-area'
import type { Point } from './touch-edit'

interface Props {
  names: { move: string; resize: string }
  /** In pixels of the canvas. */
  box: Box
  canvas: Size
  /** The stored position and size, as fractions. Moving the box changes `at`, its corner changes `size`. */
  at: Point
  size: number
  grab: Grab
  onMove: (x: number, y: number) => void
  onResize: (size: number) => void
}

const KEY_MOVE = 0.01
const KEY_RESIZE = 1.05

const percent = (share: number) => `${share * 100}%`

/** The outline of something on the picture: drag it to move it, its corner to change its size, or use the arrow keys. */
export const PlacedBox = ({ names, box, canvas, at, size, grab, onMove, onResize }: Props) => {
  const centre = { x: (box.x + box.width / 2) / canvas.width, y: (box.y + box.height / 2) / canvas.height }
  const fromCentre = ([x, y]: Point) =>
    Math.hypot((x - centre.x) * canvas.width, (y - centre.y) * canvas.height)

  /** How far the corner is outside the canvas, as a fraction of the box. The handle is moved back by that much. */
  const overhang = (start: number, length: number, edge: number) =>
    (start + length - clamp(start + length, 0, edge)) / Math.max(1, length)

  const onArrow = (act: (dx: number, dy: number) => void) => (event: KeyboardEvent) => {
    const arrow = ARROWS.get(event.key)
    if (!arrow) return
    event.preventDefault()
    act(...arrow)
  }

  return (
    <div
      style={{
        left: percent(box.x / canvas.width),
        top: percent(box.y / canvas.height),
        width: percent(box.width / canvas.width),
        height: percent(box.height / canvas.height),
      }}
      className="absolute"
    >
      <button
        type="button"
        aria-label={names.move}
        onPointerDown={(event) =>
          grab(event, ([fromX, fromY]) => ({
            move: ([x, y]) => onMove(at[0] + x - fromX, at[1] + y - fromY),
          }))
        }
        onKeyDown={onArrow((dx, dy) => onMove(at[0] + dx * KEY_MOVE, at[1] + dy * KEY_MOVE))}
        className="touch-outline absolute inset-0 cursor-move"
      />
      <button
        type="button"
        aria-label={names.resize}
        onPointerDown={(event) =>
          grab(event, (from) => {
            const start = Math.max(1, fromCentre(from))
            return { move: (to) => onResize((size * fromCentre(to)) / start) }
          })
        }
        onKeyDown={onArrow((dx, dy) => onResize(size * KEY_RESIZE ** (dx - dy)))}
        style={{
          right: percent(overhang(box.x, box.width, canvas.width)),
          bottom: percent(overhang(box.y, box.height, canvas.height)),
        }}
        className="touch-handle absolute -mr-1.75 -mb-1.75 size-3.5 cursor-nwse-resize"
      />
    </div>
  )
}
