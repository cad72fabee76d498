import { clamp01 } from './clamp'
import { cover, type Point } from './fill-contours'
import type { Plane } from './raster'

/** Draws a straight line with round ends. A pixel's coverage depends on its distance to the nearest point of the line. */
const capsule = (plane: Plane, [ax, ay]: Point, [bx, by]: Point, radius: number, erase: boolean): void => {
  const { width, height, data } = plane
  const left = Math.max(0, Math.floor(Math.min(ax, bx) - radius - 1))
  const right = Math.min(width - 1, Math.ceil(Math.max(ax, bx) + radius + 1))
  const top = Math.max(0, Math.floor(Math.min(ay, by) - radius - 1))
  const bottom = Math.min(height - 1, Math.ceil(Math.max(ay, by) + radius + 1))
  const dx = bx - ax
  const dy = by - ay
  const length2 = dx * dx + dy * dy
  for (let y = top; y <= bottom; y++) {
    const py = y + 0.5 - ay
    for (let x = left; x <= right; x++) {
      const px = x + 0.5 - ax
      const along = length2 ? clamp01((px * dx + py * dy) / length2) : 0
      const ox = px - along * dx
      const oy = py - along * dy
      cover(data, y * width + x, clamp01(radius + 0.5 - Math.sqrt(ox * ox + oy * oy)), erase)
    }
  }
}

/** Draws or erases with a round brush. */
export const stroke = (plane: Plane, points: readonly Point[], radius: number, erase = false): void => {
  points.forEach((point, i) => {
    if (i > 0 || points.length === 1) capsule(plane, points[Math.max(0, i - 1)]!, point, radius, erase)
  })
}
