import { memo, useId } from 'react'
import { runsOf, type Sprite, widthOf } from './sprite'

type Props = { sprite: Sprite; scale: number; className?: string }

/** One path for each colour. With one element for each rectangle, a full office would have tens of thousands. */
const shapesOf = (sprite: Sprite) => {
  const paths = new Map<string, string>()
  for (const { x, y, w, fill } of runsOf(sprite)) {
    paths.set(fill, `${paths.get(fill) ?? ''}M${x} ${y}h${w}v1h-${w}z`)
  }
  return [...paths].map(([fill, d]) => <path key={fill} fill={fill} d={d} />)
}

export const Pixel = memo(({ sprite, scale, className }: Props) => {
  const [width, height] = [widthOf(sprite), sprite.rows.length]
  return (
    <svg
      aria-hidden="true"
      width={width * scale}
      height={height * scale}
      viewBox={`0 0 ${width} ${height}`}
      shapeRendering="crispEdges"
      className={className}
    >
      {shapesOf(sprite)}
    </svg>
  )
})

/** Fills its box with the sprite, repeated. */
export const PixelTiles = memo(({ sprite, scale, className }: Props) => {
  const id = useId()
  return (
    <svg aria-hidden="true" width="100%" height="100%" shapeRendering="crispEdges" className={className}>
      <pattern
        id={id}
        width={widthOf(sprite) * scale}
        height={sprite.rows.length * scale}
        patternUnits="userSpaceOnUse"
      >
        <g transform={`scale(${scale})`}>{shapesOf(sprite)}</g>
      </pattern>
      <rect width="100%" height="100%" fill={`url(#${id})`} />
    </svg>
  )
})
