import type { KeyboardEvent } from 'react'

/** Enter sends and Shift+Enter makes a new line. */
export const sendKeys = (send: () => void, onEscape?: () => void) => (event: KeyboardEvent) => {
  if (event.key === 'Escape') onEscape?.()
  if (event.key !== 'Enter' || event.shiftKey) return
  event.preventDefault()
  send()
}
