import { type RefObject, useEffect } from 'react'
import { mayTakeFocus } from '../../kit'

/**
 * Focuses a card's editor, since the button that opened it is gone. An editor that reopens with earlier work does not
 * take the focus from a person who types elsewhere.
 */
export const useFocusOnMount = (editor: RefObject<HTMLElement | null>): void => {
  useEffect(() => {
    if (mayTakeFocus()) editor.current?.focus()
  }, [editor])
}
