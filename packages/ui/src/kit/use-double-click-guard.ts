import { type MouseEvent, useRef } from 'react'

/**
 * An `onClickCapture` for things that leave once they are answered or removed. The next one moves under the pointer, where
 * the second half of a double click would answer it unread. A switch counts by its label.
 */
export const useDoubleClickGuard = () => {
  const first = useRef<Element>(null)
  return (event: MouseEvent) => {
    const control = (event.target as Element).closest('button, label')
    if (event.detail < 2) first.current = control
    else if (control && control !== first.current) {
      event.preventDefault()
      event.stopPropagation()
    }
  }
}
