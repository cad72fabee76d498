import { type KeyboardEvent, useRef } from 'react'
import { typed } from '../file/cell-text'
import { treeOf } from '../formula/evaluate'
import { isError } from '../formula/values'
import { breakLine, type CellEdit } from './use-cell-edit'
import type { Cursor } from './use-cursor'

const ARROWS = new Map<string, [right: number, down: number]>([
  ['ArrowDown', [0, 1]],
  ['ArrowUp', [0, -1]],
  ['ArrowRight', [1, 0]],
  ['ArrowLeft', [-1, 0]],
])

/** Whether an arrow key goes on to the next cell. In an unfinished formula it moves the caret. */
const isDone = ({ isEntry, text }: CellEdit): boolean => {
  const value = String(typed(text)) // with its last brackets closed
  const formula = value.startsWith('=') ? treeOf(value.slice(1)) : undefined
  return isEntry && !(formula?.kind === 'literal' && isError(formula.value))
}

/** The key handler of the grid and of the editor in it. */
export const useGridKeys = (cursor: Cursor, clear: () => void) => {
  /** Tab moves between cells, so the keyboard's way out of the grid is Escape, then Tab. */
  const leaving = useRef(false)

  const handle = ({
    key,
    shiftKey,
    metaKey,
    ctrlKey,
    altKey,
    target,
    currentTarget,
  }: KeyboardEvent): boolean => {
    const { edit } = cursor
    const arrow = ARROWS.get(key)
    const isPlain = !metaKey && !ctrlKey && !altKey
    if (key === 'Tab') cursor.move(shiftKey ? -1 : 1, 0, true)
    else if (key === 'Enter' && altKey && edit) breakLine()
    else if (key === 'Enter') cursor.move(cursor.toRowStart, 1)
    else if (edit) {
      if (key === 'Escape') cursor.cancel()
      else if (arrow && isPlain && !shiftKey && isDone(edit)) cursor.move(...arrow)
      else {
        if (key === 'F2' || key === 'Home' || key === 'End') cursor.type('cell')
        return false
      }
    } else if (arrow) cursor.move(...arrow)
    else {
      const isCharacter = [...key].length === 1 && isPlain && target === currentTarget
      const deletes = key === 'Backspace' || key === 'Delete'
      if (!isCharacter && !deletes && key !== 'F2') return false
      cursor.move(0, 0, true)
      if (deletes) clear()
      else cursor.type('cell', isCharacter ? key : undefined)
    }
    return true
  }

  return (event: KeyboardEvent<HTMLElement>) => {
    if (event.key === 'Shift') return
    const leaves = event.key === 'Tab' && leaving.current && !cursor.edit
    leaving.current = event.key === 'Escape' && !cursor.edit
    // From the grid itself, Shift+Tab goes to what stands before it; from the cell's input it would stop at the grid.
    if (leaves) event.currentTarget.focus({ preventScroll: true })
    else if (handle(event)) event.preventDefault()
  }
}
