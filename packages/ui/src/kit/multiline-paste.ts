import type { ClipboardEvent } from 'react'

/**
 * For one-line fields that take secrets: passes pasted text of several lines, such as a private key, to `change`. The
 * field itself would join the lines.
 */
export const multilinePaste = (change: (text: string) => void) => (event: ClipboardEvent) => {
  const text = event.clipboardData.getData('text/plain').trim().replace(/\r\n?/g, '\n')
  if (!text.includes('\n')) return
  event.preventDefault()
  change(text)
}
