import type { FocusEvent } from 'react'

/**
 * Whether a blur comes only from the person going to another window, as to look something up. The field has the focus
 * again when they come back, and goes on as it was.
 */
export const leavesWindow = ({ currentTarget }: FocusEvent): boolean =>
  currentTarget.contains(document.activeElement)
