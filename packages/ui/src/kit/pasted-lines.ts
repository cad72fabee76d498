import type { ClipboardEvent } from 'react'

/**
 * For a box of one line that takes secrets: hands on a pasted text of several lines, such as a private key, whose lines
 * the box itself would join.
 */
export const takesLines = (change: (text: string) => void) => (event: ClipboardEvent) => {
  const text = event.clipboardData.getData('text/plain').trim().replace(/\r\n?/g, '\n')
  if (!text.includes('\n')) return
  event.preventDefault()
  change(text)
}
