import type { FlowGraph } from '@pelmoria/contract'

interface Position {
  x: number
  y: number
}

export const CARD = { width: 190, height: 64 }
export const COL = 230
export const ROW = 110

/** The position of each node: its stored one, or else in the column given by its longest path from a source. */
export const layout = ({ nodes, edges }: FlowGraph): Map<string, Position> => {
  const depths = new Map<string, number>()
  const depthOf = (id: string): number => {
    const known = depths.get(id)
    if (known !== undefined) return known
    depths.set(id, 0) // a cycle ends here
    const depth = Math.max(0, ...edges.filter(({ to }) => to === id).map(({ from }) => 1 + depthOf(from)))
    depths.set(id, depth)
    return depth
  }

  const rows = new Map<number, number>()
  return new Map(
    nodes.map(({ id, pos }) => {
      const depth = depthOf(id)
      const row = rows.get(depth) ?? 0
      rows.set(depth, row + 1)
      return [id, pos ?? { x: depth * COL, y: row * ROW }]
    }),
  )
}
