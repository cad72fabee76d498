import type { MouseEvent } from 'react'

/** After a press with the pointer the button gives up the keys, or the blank of a typed word would press it again. */
export const releaseKeys = ({ detail, currentTarget }: MouseEvent<HTMLElement>): void => {
  if (detail > 0) currentTarget.blur()
}
