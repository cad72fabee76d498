import { type KeyboardEvent, useRef } from 'react'
import { inOneLine } from '../file/cell-text'
import type { CellStore } from './cell-store'

/** Inserts "↵", which stands for a line break in an input of one line. */
export const breakLine = () => document.execCommand('insertText', false, inOneLine('\n'))

/** The key handler of the grid and of the editor in it. */
export const useGridKeys = (cells: CellStore) => {
  /** Set after Escape. Tab normally moves between cells, but after Escape it leaves the grid. */
  const leaving = useRef(false)

  return (event: KeyboardEvent<HTMLElement>) => {
    const { key, altKey, target, currentTarget } = event
    if (key === 'Shift') return
    const leaves = key === 'Tab' && leaving.current && !cells.edit
    leaving.current = key === 'Escape' && !cells.edit
    // Focus the grid element first: from the input inside it, Shift+Tab would only move to the grid.
    if (leaves) return currentTarget.focus({ preventScroll: true })
    if (key === 'Enter' && altKey && cells.edit) breakLine()
    else if (!cells.pressKey(event, target !== currentTarget)) return
    event.preventDefault()
  }
}
