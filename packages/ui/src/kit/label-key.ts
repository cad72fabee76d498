import type { ReactNode } from 'react'

/** A key that changes when the label's text changes. All elements count as the same character. */
export const labelKey = (content: ReactNode): string => {
  if (typeof content === 'string' || typeof content === 'number') return String(content)
  if (Array.isArray(content)) return content.map(labelKey).join('')
  return content === null || content === undefined || typeof content === 'boolean' ? '' : '·'
}
