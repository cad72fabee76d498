import type { ValueType } from '@pelmoria/contract'
import { type Edge, type EdgeProps, getBezierPath } from '@xyflow/react'
import { memo } from 'react'
import { CARD, COL, ROW } from './layout'

export type PortEdge = Edge<{ type: ValueType }, 'port'>

const OTHER_COLOR = '#888'
const EDGE_COLOR: Partial<Record<ValueType, string>> = {
  image: '#3b82f6',
  text: '#a855f7',
  mask: '#f59e0b',
}

const GAP = COL - CARD.width
/**
 * The distance from the middle of a row to its lines in the gap above or below. They stay 8 px short of the gap's
 * middle, so that they do not cover the lines of the next row.
 */
const TO_LANE = ROW / 2 - 8

type Ends = Pick<EdgeProps, 'sourceX' | 'sourceY' | 'targetX' | 'targetY'>

/**
 * The path of a line that passes other columns. It runs in the gap between two rows: behind the cards in between, it
 * would seem to end at one of them.
 */
const pathBetweenRows = ({ sourceX, sourceY, targetX, targetY }: Ends) => {
  const lane = sourceY + (targetY < sourceY ? -TO_LANE : TO_LANE)
  const [from, to] = [sourceX + GAP, targetX - GAP]
  const path = `M${sourceX},${sourceY} C${from},${sourceY} ${sourceX},${lane} ${from},${lane} H${to} C${targetX},${lane} ${to},${targetY} ${targetX},${targetY}`
  return [path, (from + to) / 2, lane] as const
}

/** The line between two nodes, labelled with the port that it enters. */
export const PortLine = memo(({ data, label, ...ends }: EdgeProps<PortEdge>) => {
  const passesColumns = ends.targetX - ends.sourceX > COL
  const [path, x, y] = passesColumns ? pathBetweenRows(ends) : getBezierPath(ends)
  return (
    <>
      <path
        d={path}
        className="react-flow__edge-path"
        style={{ stroke: (data && EDGE_COLOR[data.type]) ?? OTHER_COLOR }}
      />
      {/* An outline in the background colour separates the letters from the line, without measuring them. */}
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
