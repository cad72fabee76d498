import type { MouseEvent } from 'react'

/** For a button's `onMouseDown`: after a press with the pointer the person writes on where they are. */
export const keepFocus = (event: MouseEvent): void => event.preventDefault()
