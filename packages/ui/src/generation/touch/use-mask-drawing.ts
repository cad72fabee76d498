/*
 * Turns a press on the canvas into a mask shape. `press` starts a shape with the current tool,
 * `move` extends it and shows it as `pending`, and `end` stores it through addShape, while
 * `cancel` drops it.
 */
import type { Size } from '@pelmoria/contract'
import { useLayoutEffect, useRef, useState } from 'react'
import type { Drag } from './drawing-area'
import { FIRST_BRUSH, type Tool } from './mask-tools'
import { addShape, type BoxShape, boxOf, type Params, type Point, type StrokeShape } from './touch-edit'

/** The minimum distance between two points of a stroke, in pixels of the picture. */
const POINT_DISTANCE = 2

/** The tools that draw the shapes of a mask, and the shape that is being drawn. */
export const useMaskDrawing = (
  canvas: Size | undefined,
  params: Params,
  onParams: (params: Params) => void,
) => {
  const [tool, setTool] = useState<Tool>('brush')
  const [brush, setBrush] = useState(FIRST_BRUSH)
  const [pending, setPending] = useState<BoxShape | StrokeShape>()
  const latest = useRef(params)
  // Runs after every render, so `end` adds the shape to the newest params and not to those from
  // the time of the press.
  useLayoutEffect(() => {
    latest.current = params
  })

  const press = (from: Point): Drag => {
    // The handlers share this variable because `pending` would keep its old value inside them
    // until the next press.
    let shape: BoxShape | StrokeShape =
      tool === 'rect' || tool === 'ellipse'
        ? { type: tool, ...boxOf(from, from) }
        : { type: 'stroke', points: [from], width: brush, ...(tool === 'erase' && { erase: true }) }
    const draw = (next: BoxShape | StrokeShape) => {
      shape = next
      setPending(next)
    }
    draw(shape)
    return {
      move: (to) => {
        if (shape.type !== 'stroke') return draw({ ...shape, ...boxOf(from, to) })
        const [x, y] = shape.points.at(-1) ?? from
        // Measured from the last kept point, so slow movement adds up. On a canvas 1000 wide, a
        // step of 0.001 is 1 pixel and is skipped.
        const distance = Math.hypot((to[0] - x) * (canvas?.width ?? 0), (to[1] - y) * (canvas?.height ?? 0))
        if (distance >= POINT_DISTANCE) draw({ ...shape, points: [...shape.points, to] })
      },
      end: () => {
        setPending(undefined)
        onParams(addShape(latest.current, shape))
      },
      cancel: () => setPending(undefined),
    }
  }
  return { tools: { tool, onTool: setTool, brush, onBrush: setBrush }, pending, press }
}
