import { wellFormed } from '../common'
import { parseUrl } from '../vault'

const SEARCH_ORIGIN = 'https://www.google.com'

const BLOCKED = /^(?:file|chrome|devtools|javascript|data|view-source|about):/i
const THIS_PC = /^(?:localhost|127\.0\.0\.1|\[::1\])(?::\d+)?(?:\/|$)/i

const isBlockedUrl = (text: string): boolean => BLOCKED.test(text.trim())

export const hasWebScheme = (address: string): boolean => /^https?:\/\//i.test(address)

/** True when the text before the first slash has a dot, something before it, and at least two characters after it. */
const beginsWithSiteName = (text: string): boolean => {
  const [name = ''] = text.split('/', 1)
  return !/\s/.test(name) && name.slice(1, -2).includes('.')
}

/**
 * Turns what a person or the AI typed into an address or a web search; null for an empty text or an address that the
 * browser never opens.
 */
export const toBrowserUrl = (input: string): string | null => {
  const text = input.trim()
  if (!text || isBlockedUrl(text)) return null
  if (hasWebScheme(text)) return text
  if (THIS_PC.test(text)) return `http://${text}`
  if (beginsWithSiteName(text)) return `https://${text}`
  // `encodeURIComponent` throws for half a surrogate pair.
  return `${SEARCH_ORIGIN}/search?q=${encodeURIComponent(wellFormed(text))}`
}

/** Scheme, host and port; null for an invalid address or one without a site. */
export const originOf = (address: string): string | null => {
  const origin = parseUrl(address)?.origin
  return origin && origin !== 'null' ? origin : null
}
