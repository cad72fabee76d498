/** A table's cells by row and column. Positions that a merged cell also covers hold null. */
export const tableGrid = (rows: readonly HTMLTableRowElement[]): (HTMLTableCellElement | null)[][] => {
  const grid = rows.map((): (HTMLTableCellElement | null)[] => [])
  for (const [y, { cells }] of rows.entries()) {
    let x = 0
    for (const cell of cells) {
      while (grid[y]?.[x] !== undefined) x++
      for (const row of grid.slice(y, y + (cell.rowSpan || 1)))
        for (let k = 0; k < cell.colSpan; k++) row[x + k] = row === grid[y] && k === 0 ? cell : null
    }
  }
  return grid
}
