import { type MouseEvent, useRef } from 'react'

/**
 * An `onClickCapture` for things that leave once they are answered. The next one moves under the pointer, where the second
 * half of a double click would answer it unread.
 */
export const useDoubleClickGuard = () => {
  const first = useRef<Element>(null)
  return (event: MouseEvent) => {
    const button = (event.target as Element).closest('button')
    if (event.detail < 2) first.current = button
    else if (button && button !== first.current) event.stopPropagation()
  }
}
