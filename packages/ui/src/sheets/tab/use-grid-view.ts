import { letterOf } from '@pelmoria/contract'
import { type RefObject, useEffect, useLayoutEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { COLUMN_WIDTH, type TabRecord } from '../file/sheet-file'
import type { GridSize } from '../file/tab-queries'
import { type Cell, colName } from '../formula/refs'

/** The height of every row, including the header. */
export const ROW_HEIGHT = 28
export const NUMBERS_WIDTH = 44
/** Cells this close to the visible part are drawn too, since the browser scrolls before it sends the event. */
const MARGIN = 140

export interface Column {
  col: number
  left: number
  width: number
}

const MODIFIERS = ['Control', 'Meta', 'Shift', 'Alt']
/** If the window gets the focus at most this long before a press, the press has caused it. */
const PRESS_MS = 300

/** Whether the person is using the browser's search in the page, which they may leave and return to. */
const useIsSearched = (): boolean => {
  const [isSearched, setIsSearched] = useState(false)
  useEffect(() => {
    let isSearchOpen = false
    /** Whether the browser's search bar has the focus. The page gets the focus back when it closes. */
    let isSearchBarFocused = false
    let focusedAt = 0
    const handleKeyDown = (event: KeyboardEvent) => {
      if (MODIFIERS.includes(event.key)) return
      const letter = event.ctrlKey || event.metaKey ? letterOf(event) : undefined
      const startsSearch = letter === 'f' || letter === 'g' || event.key === 'F3'
      // The page gets no key presses while the search bar has the focus. So if the bar had it, the bar has closed.
      isSearchOpen = startsSearch || (isSearchOpen && !isSearchBarFocused)
      isSearchBarFocused = letter === 'f'
      setIsSearched(startsSearch)
    }
    // `ignoreComposingKeys` hides the "keydown" events of composing, so report a key press.
    const compose = () => handleKeyDown(new KeyboardEvent('keydown'))
    const pointerDown = ({ timeStamp }: Event) => {
      if (!isSearchBarFocused) return
      isSearchBarFocused = false
      isSearchOpen = timeStamp - focusedAt < PRESS_MS // A press that moved the focus out of the bar does not close it.
      setIsSearched(isSearchOpen)
    }
    const recordFocus = ({ timeStamp }: Event) => {
      focusedAt = timeStamp
    }
    const resumeSearch = () => setIsSearched(isSearchOpen)
    addEventListener('keydown', handleKeyDown, true)
    addEventListener('compositionstart', compose, true)
    addEventListener('pointerdown', pointerDown, true)
    addEventListener('focus', recordFocus)
    addEventListener('blur', resumeSearch)
    document.documentElement.addEventListener('mouseleave', resumeSearch) // the bar's buttons take no focus
    return () => {
      removeEventListener('keydown', handleKeyDown, true)
      removeEventListener('compositionstart', compose, true)
      removeEventListener('pointerdown', pointerDown, true)
      removeEventListener('focus', recordFocus)
      removeEventListener('blur', resumeSearch)
      document.documentElement.removeEventListener('mouseleave', resumeSearch)
    }
  }, [])
  return isSearched
}

/**
 * The cells to draw, as rows with their columns: the visible ones, and the active one, whose input must keep the focus.
 * During a search in the page also all filled ones, since the browser finds only what is rendered.
 */
export const useGridView = (
  grid: RefObject<HTMLElement | null>,
  tab: TabRecord,
  size: GridSize,
  active: Cell,
) => {
  const [view, setView] = useState({ left: 0, top: 0, right: 0, bottom: 0 })
  const isSearched = useIsSearched()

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

  const all: Column[] = []
  let width = NUMBERS_WIDTH
  for (let col = 0; col < size.cols; col++) {
    const column = { col, left: width, width: tab.widths.get(colName(col)) ?? COLUMN_WIDTH }
    width += column.width
    all.push(column)
  }
  const columns = all.filter(
    ({ col, left, width }) =>
      col === active.col || (left + width > view.left - MARGIN && left < view.right + MARGIN),
  )

  const rows = new Map<number, Column[]>()
  for (let row = 0; row < size.rows; row++) {
    const top = (row + 1) * ROW_HEIGHT
    if (row === active.row || (top > view.top - MARGIN && top < view.bottom + MARGIN)) rows.set(row, columns)
  }
  if (isSearched) {
    const [inView, rowsInView] = [new Set(columns), new Set(rows.keys())]
    for (const { col, row } of tab.cells.values()) {
      const column = all[col]
      const isDrawn = !column || (rowsInView.has(row) && inView.has(column))
      if (!isDrawn) rows.set(row, [...(rows.get(row) ?? []), column])
    }
  }
  return {
    columns,
    rows: [...rows].sort(([a], [b]) => a - b),
    width,
    height: (size.rows + 1) * ROW_HEIGHT,
  }
}
