import type { WheelEvent } from 'react'

/** For number fields. The wheel would change the number of a focused one instead of scrolling past it. */
export const keepsNumber = {
  onWheel: ({ currentTarget }: WheelEvent<HTMLInputElement>) => currentTarget.blur(),
}
