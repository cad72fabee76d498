import type { ReactNode } from 'react'

/** Tells whether a label reads differently than before. Elements count as one and the same mark. */
export const labelKey = (content: ReactNode): string => {
  if (typeof content === 'string' || typeof content === 'number') return String(content)
  if (Array.isArray(content)) return content.map(labelKey).join('')
  return content === null || content === undefined || typeof content === 'boolean' ? '' : '·'
}
