import type { WheelEvent } from 'react'

/**
 * For number fields. The wheel would change a focused number instead of scrolling the page, so it removes the focus.
 */
export const blurOnWheel = {
  onWheel: ({ currentTarget }: WheelEvent<HTMLInputElement>) => currentTarget.blur(),
}
