import { type RefObject, useLayoutEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { COLUMN_WIDTH, type TabRecord } from '../file/sheet-file'
import type { GridSize } from '../file/tab-queries'
import { type Cell, colName } from '../formula/refs'

/** Of every row, the header too. */
export const ROW_HEIGHT = 28
export const NUMBERS_WIDTH = 44
/** Drawn beyond each edge, since the browser scrolls before it tells the page. */
const MARGIN = 140

export interface Column {
  col: number
  left: number
  width: number
}

/** The rows and columns to draw: those in view, and the active cell's, whose input must keep the focus. */
export const useGridView = (
  grid: RefObject<HTMLElement | null>,
  tab: TabRecord,
  size: GridSize,
  active: Cell,
) => {
  const [view, setView] = useState({ left: 0, top: 0, right: 0, bottom: 0 })

  useLayoutEffect(() => {
    const element = grid.current
    if (!element) return
    const measure = () => {
      const { scrollLeft: left, scrollTop: top, clientWidth, clientHeight } = element
      setView({ left, top, right: left + clientWidth, bottom: top + clientHeight })
    }
    const measureBeforePaint = () => flushSync(measure)
    measure()
    const sizes = new ResizeObserver(measure)
    sizes.observe(element)
    element.addEventListener('scroll', measureBeforePaint)
    return () => {
      sizes.disconnect()
      element.removeEventListener('scroll', measureBeforePaint)
    }
  }, [grid])

  const columns: Column[] = []
  let width = NUMBERS_WIDTH
  for (let col = 0; col < size.cols; col++) {
    const column = { col, left: width, width: tab.widths.get(colName(col)) ?? COLUMN_WIDTH }
    width += column.width
    if (col === active.col || (width > view.left - MARGIN && column.left < view.right + MARGIN))
      columns.push(column)
  }

  const rows: number[] = []
  for (let row = 0; row < size.rows; row++) {
    const top = (row + 1) * ROW_HEIGHT
    if (row === active.row || (top > view.top - MARGIN && top < view.bottom + MARGIN)) rows.push(row)
  }
  return { columns, rows, width, height: (size.rows + 1) * ROW_HEIGHT }
}
