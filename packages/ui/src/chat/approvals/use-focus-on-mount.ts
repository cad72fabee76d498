import { type RefObject, useEffect } from 'react'
import { mayTakeKeys } from '../../kit'

/**
 * Focuses a card's editor, since the button that opened it is gone. An editor that reopens with earlier work does not
 * take the focus from a person who types elsewhere.
 */
export const useFocusOnMount = (editor: RefObject<HTMLElement | null>): void => {
  useEffect(() => {
    if (mayTakeKeys()) editor.current?.focus()
  }, [editor])
}
