// Edits on a picture, as they are stored in a node's parameters. Positions and sizes are fractions of the picture.
// Functions that edit return new parameters.
import { clamp, type FlowNode, fields, type LayerPlacement, type LayerPort } from '@pelmoria/contract'

export type Params = FlowNode['params']
export type Point = readonly [x: number, y: number]

export interface BoxShape {
  type: 'rect' | 'ellipse'
  /** The top left corner. */
  x: number
  y: number
  w: number
  h: number
  erase?: boolean
}

export interface StrokeShape {
  type: 'stroke'
  points: readonly Point[]
  /** As a fraction of the picture's shorter side. */
  width: number
  erase?: boolean
}

interface PolygonShape {
  type: 'polygon'
  points: readonly Point[]
  erase?: boolean
}

/** A shape paints its area white, or black again with `erase`. Only agents draw polygons. */
export type MaskShape = BoxShape | StrokeShape | PolygonShape

const TOUCHABLE = ['composite', 'text', 'mask'] as const

export const isTouchable = (node: FlowNode | undefined): node is FlowNode =>
  TOUCHABLE.some((kind) => kind === node?.kind)

const SMALLEST_BOX = 0.002
const MAX_POINTS = 4000
const MAX_SHAPES = 300

export const round = (value: number): number => Math.round(value * 10_000) / 10_000

/** Layers, texts and shapes may extend beyond the picture, but the engine refuses positions outside this range. */
const clampPosition = (share: number) => clamp(share, -1, 2)
const storedPosition = (share: number) => round(clampPosition(share))

export const layerPlace = (params: Params, port: LayerPort): LayerPlacement => fields(params[port])

export const setLayer = (params: Params, port: LayerPort, patch: LayerPlacement): Params => {
  const placed = { ...layerPlace(params, port) }
  if (patch.x !== undefined) placed.x = storedPosition(patch.x)
  if (patch.y !== undefined) placed.y = storedPosition(patch.y)
  if (patch.scale !== undefined) placed.scale = round(clamp(patch.scale, 0.01, 4))
  if (patch.opacity !== undefined) placed.opacity = round(clamp(patch.opacity, 0, 1))
  return { ...params, [port]: placed }
}

export const setTextPlace = (params: Params, patch: { x?: number; y?: number; size?: number }): Params => {
  const placed = { ...params }
  if (patch.x !== undefined) placed.x = storedPosition(patch.x)
  if (patch.y !== undefined) placed.y = storedPosition(patch.y)
  if (patch.size !== undefined) placed.size = round(clamp(patch.size, 0.005, 1))
  return placed
}

/** Whether the mask consists of drawn shapes. Otherwise it is computed from the picture's colours or transparency. */
export const paintsShapes = ({ source }: Params): boolean => source === undefined || source === 'shapes'

export const shapesOf = ({ shapes }: Params): readonly MaskShape[] =>
  Array.isArray(shapes) ? (shapes as MaskShape[]) : []

/** The box between two points. The pointer may be far outside the picture. */
export const boxOf = ([ax, ay]: Point, pointer: Point) => {
  const [bx, by] = [clampPosition(pointer[0]), clampPosition(pointer[1])]
  return { x: Math.min(ax, bx), y: Math.min(ay, by), w: Math.abs(ax - bx), h: Math.abs(ay - by) }
}

const storedShape = (shape: MaskShape): MaskShape => {
  if (shape.type === 'polygon') return shape
  if (shape.type === 'stroke')
    return {
      type: 'stroke',
      points: shape.points.slice(0, MAX_POINTS).map(([x, y]) => [storedPosition(x), storedPosition(y)]),
      width: round(clamp(shape.width, 0.001, 1)),
      ...(shape.erase === true && { erase: true }),
    }
  return { ...shape, x: round(shape.x), y: round(shape.y), w: round(shape.w), h: round(shape.h) }
}

/** Adds a shape. Ignores the tiny box of a press without a drag. */
export const addShape = (params: Params, shape: MaskShape): Params => {
  if ('w' in shape && Math.min(shape.w, shape.h) < SMALLEST_BOX) return params
  return { ...params, shapes: [...shapesOf(params), storedShape(shape)].slice(-MAX_SHAPES) }
}

export const clearShapes = ({ shapes: _, ...params }: Params): Params => params
