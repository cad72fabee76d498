import type { FocusEvent } from 'react'

/**
 * Whether a blur only means that the person switched to another window. The field gets the focus back when they return,
 * so its edit should go on.
 */
export const leavesWindow = ({ currentTarget }: FocusEvent): boolean =>
  currentTarget.contains(document.activeElement)
