import type { Size } from '@pelmoria/contract'
import { useId } from 'react'
import type { MaskShape, Point } from './touch-edit'

/** The selected area of a mask, as a red tint over the picture. */
export const MaskLayer = ({ canvas, shapes }: { canvas: Size; shapes: readonly MaskShape[] }) => {
  const id = useId()
  const { width, height } = canvas
  return (
    <svg
      viewBox={`0 0 ${width} ${height}`}
      aria-hidden="true"
      className="pointer-events-none absolute inset-0"
    >
      <mask id={id} maskUnits="userSpaceOnUse" x={0} y={0} width={width} height={height}>
        <rect width={width} height={height} fill="black" />
        {shapes.map((shape, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: shapes have no other name than their order
          <Shape key={place} shape={shape} canvas={canvas} />
        ))}
      </mask>
      <rect width={width} height={height} fill="#ef4444" opacity={0.5} mask={`url(#${id})`} />
    </svg>
  )
}

const Shape = ({ shape, canvas: { width, height } }: { shape: MaskShape; canvas: Size }) => {
  const color = shape.erase ? 'black' : 'white'
  const inPixels = (points: readonly Point[]) =>
    points.map(([x, y]) => `${x * width},${y * height}`).join(' ')
  switch (shape.type) {
    case 'rect':
      return (
        <rect
          x={shape.x * width}
          y={shape.y * height}
          width={shape.w * width}
          height={shape.h * height}
          fill={color}
        />
      )
    case 'ellipse':
      return (
        <ellipse
          cx={(shape.x + shape.w / 2) * width}
          cy={(shape.y + shape.h / 2) * height}
          rx={(shape.w / 2) * width}
          ry={(shape.h / 2) * height}
          fill={color}
        />
      )
    case 'polygon':
      return <polygon points={inPixels(shape.points)} fill={color} />
    case 'stroke':
      return (
        <path
          // A path of a single point draws nothing without a line, so add one of length 0: a round spot.
          d={`M${inPixels(shape.points)}${shape.points.length === 1 ? 'h0' : ''}`}
          fill="none"
          stroke={color}
          strokeWidth={shape.width * Math.min(width, height)}
          strokeLinecap="round"
          strokeLinejoin="round"
        />
      )
  }
}
