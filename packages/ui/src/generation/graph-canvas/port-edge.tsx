import type { ValueType } from '@pelmoria/contract'
import { type Edge, type EdgeProps, getBezierPath } from '@xyflow/react'
import { memo } from 'react'

export type PortEdge = Edge<{ type: ValueType }, 'port'>

const OTHER_COLOR = '#888'
const EDGE_COLOR: Partial<Record<ValueType, string>> = {
  image: '#3b82f6',
  text: '#a855f7',
  mask: '#f59e0b',
}

/** The way of a value, named by the port that it enters. */
export const PortLine = memo(({ data, label, ...ends }: EdgeProps<PortEdge>) => {
  const [path, x, y] = getBezierPath(ends)
  return (
    <>
      <path
        d={path}
        className="react-flow__edge-path"
        style={{ stroke: (data && EDGE_COLOR[data.type]) ?? OTHER_COLOR }}
      />
      {/* The ground around the letters keeps them apart from the line, and costs no measuring. */}
      <text
        x={x}
        y={y}
        textAnchor="middle"
        dominantBaseline="central"
        className="graph-port fill-muted-foreground stroke-ground stroke-6 text-[10px] [paint-order:stroke] [stroke-linejoin:round]"
      >
        {label}
      </text>
    </>
  )
})
