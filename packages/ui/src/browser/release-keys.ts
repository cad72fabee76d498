import type { MouseEvent } from 'react'

/** After a press with the pointer the page can have the keys. On the button, a blank would press it again. */
export const releaseKeys = ({ detail, currentTarget }: MouseEvent<HTMLElement>): void => {
  if (detail > 0) currentTarget.blur()
}
