import type { PathCommand } from 'fontkit'

type Point = [x: number, y: number]

const pointsOf = (args: readonly number[]): Point[] =>
  Array.from({ length: args.length / 2 }, (_, i) => [args[2 * i] ?? 0, args[2 * i + 1] ?? 0])

/** The point at `t` (0 to 1) on the Bézier curve with these control points. */
const onCurve = (points: readonly Point[], t: number): Point => {
  const [first = [0, 0], ...rest] = points
  if (rest.length === 0) return first
  return onCurve(
    rest.map(([x, y], i) => {
      const [fromX, fromY] = points[i] ?? first
      return [fromX + (x - fromX) * t, fromY + (y - fromY) * t]
    }),
    t,
  )
}

/** Converts an outline in pixels to polygons. Curves become straight segments of about three pixels. */
export const flatten = (commands: readonly PathCommand[]): Point[][] => {
  const polygons: Point[][] = []
  let polygon: Point[] = []
  let pen: Point = [0, 0]
  const close = () => {
    if (polygon.length > 2) polygons.push(polygon)
    polygon = []
  }
  for (const { command, args } of commands) {
    if (command === 'moveTo' || command === 'closePath') close()
    const points = pointsOf(args)
    const end = points.at(-1)
    if (!end) continue
    // One point: a line. Two: a quadratic curve. Three: a cubic one.
    const [least, most] = points.length === 1 ? [1, 1] : points.length === 2 ? [2, 16] : [3, 24]
    const chord = Math.hypot(end[0] - pen[0], end[1] - pen[1])
    const pieces = Math.min(most, Math.max(least, Math.ceil(chord / 3)))
    for (let i = 1; i <= pieces; i++) polygon.push(onCurve([pen, ...points], i / pieces))
    pen = end
  }
  close()
  return polygons
}
