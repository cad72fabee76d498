/*
 * Checks one entry of a mask's `shapes` and gives its first fault as text, or null. `checkShape`
 * settles the object and its `erase` flag, then chooses the further checks by `type`. Messages
 * start with the entry's index, so a fault can be found in a long list.
 */
import type { Fields } from '@pelmoria/contract'
import { first, numIn, only, rec } from '../params'

const POINTS_MAX = 4000

/** A point as shares of the image's width and height. It may lie outside the image. */
const isPoint = (value: unknown): boolean =>
  Array.isArray(value) && value.length === 2 && value.every((share) => numIn(share, -1, 2))

/** Like a point, a box may lie partly outside the image. */
const checkBox = (shape: Fields, name: string): string | null => {
  // Stray keys are reported before bad numbers: a rect with only `r` is told about `r`, not about
  // its missing x and y.
  const unknown = only(shape, ['type', 'x', 'y', 'w', 'h', 'erase'])()
  if (unknown) return `${name}: ${unknown}`
  // These ranges let a box start at −1 and, with a width of 3, reach 2. A width of 4 is refused.
  const fits =
    [shape.x, shape.y].every((share) => numIn(share, -1, 2)) &&
    [shape.w, shape.h].every((share) => numIn(share, 0, 3))
  return fits ? null : `${name}: x, y, w, h are shares of the image (0–1)`
}

const checkPoints = (shape: Fields, name: string, least: number): string | null => {
  const { points } = shape
  // `width` is allowed here for polygons too, so that `checkShape` can refuse it with a clearer
  // message.
  const unknown = only(shape, ['type', 'points', 'width', 'erase'])()
  if (unknown) return `${name}: ${unknown}`
  const fits =
    Array.isArray(points) && points.length >= least && points.length <= POINTS_MAX && points.every(isPoint)
  return fits ? null : `${name}.points must be ${least}–${POINTS_MAX} [x, y] pairs (shares of the image, 0–1)`
}

/** The first fault of a mask's shape, or null. */
export const checkShape = (value: unknown, index: number): string | null => {
  const name = `shapes[${index}]`
  const shape = rec(value)
  if (!shape) return `${name} must be an object`
  const { type, erase, width } = shape
  if (erase !== undefined && typeof erase !== 'boolean') return `${name}.erase must be true or false`
  if (type === 'rect' || type === 'ellipse') return checkBox(shape, name)
  if (type === 'polygon') {
    return first(
      () => checkPoints(shape, name, 3),
      () => (width === undefined ? null : `${name}: a polygon takes no width`),
    )
  }
  if (type === 'stroke') {
    return first(
      () => checkPoints(shape, name, 1),
      () =>
        numIn(width, 0.001, 1)
          ? null
          : `${name}.width (the brush, as a share of the image's shorter side) must be 0.001–1`,
    )
  }
  return `${name}.type must be rect, ellipse, polygon or stroke`
}
