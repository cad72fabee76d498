import { type FocusEvent, type RefObject, useLayoutEffect, useRef } from 'react'
import { leavesWindow } from '../../kit'
import type { CellStore } from './cell-store'

/** Keeps the active cell in view, and the focus in its input. Returns the grid's focus handlers. */
export const useGridFocus = (
  grid: RefObject<HTMLElement | null>,
  tabName: string,
  { file, ref, selection: { isCarried, isLine }, edit, focusRequest }: CellStore,
  hasChoices: boolean,
) => {
  /** Stays true when the focused input is removed, which React does not report. */
  const hasFocus = useRef(false)
  const lastRequest = useRef(focusRequest)
  const place = edit?.place

  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them changes the active cell or its control
  useLayoutEffect(() => {
    const cell = grid.current?.querySelector('[data-active]')
    const isNewRequest = lastRequest.current !== focusRequest
    // Do not scroll to the first cell of a selected line, which the person already sees, or to a selection that
    // somebody else's change has moved.
    const mustScroll = place || (!isLine && (!isCarried || isNewRequest))
    if (mustScroll) cell?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    lastRequest.current = focusRequest
    // Do not take the focus from a control outside the grid. While another window is in front, the focus can move to
    // such a control without an event, so `hasFocus` may be out of date.
    const focused = document.activeElement
    const mayTakeFocus = focused === document.body || grid.current?.contains(focused)
    if (place === 'bar' || !(isNewRequest || (hasFocus.current && mayTakeFocus))) return
    // After a touch, a focused input would bring up the on-screen keyboard.
    const input = focusRequest?.touch && !place ? undefined : cell?.querySelector('input')
    if (input && input === document.activeElement) return
    input?.setSelectionRange(input.value.length, input.value.length)
    const target = input ?? grid.current
    target?.focus({ preventScroll: true })
  }, [grid, file, ref, tabName, place, focusRequest, hasChoices])

  return {
    onFocus: ({ target, currentTarget, relatedTarget }: FocusEvent) => {
      hasFocus.current = true
      // Focus that enters the grid goes to the active cell's input, where Korean can be composed. Focus that comes from
      // inside the grid is leaving it.
      const comesIn = target === currentTarget && !currentTarget.contains(relatedTarget)
      if (comesIn && !focusRequest?.touch && !matchMedia('(pointer: coarse)').matches)
        currentTarget.querySelector<HTMLElement>('[data-active] input')?.focus({ preventScroll: true })
    },
    onBlur: (event: FocusEvent) => {
      hasFocus.current = leavesWindow(event)
    },
  }
}
