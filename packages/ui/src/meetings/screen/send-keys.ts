import type { KeyboardEvent } from 'react'
import { isComposing } from '../../kit'

/** Enter sends and Shift+Enter makes a new line, except while an input method composes. */
export const sendKeys = (send: () => void, onEscape?: () => void) => (event: KeyboardEvent) => {
  if (isComposing(event)) return
  if (event.key === 'Escape') onEscape?.()
  if (event.key !== 'Enter' || event.shiftKey) return
  event.preventDefault()
  send()
}
