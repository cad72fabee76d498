import { wellFormed } from '../common'
import { parseUrl } from '../vault'

const SEARCH_ORIGIN = 'https://www.google.com'

const BLOCKED = /^(?:file|chrome|devtools|javascript|data|view-source|about):/i
const THIS_PC = /^(?:localhost|127\.0\.0\.1|\[::1\])(?::\d+)?(?:\/|$)/i

const isBlockedUrl = (text: string): boolean => BLOCKED.test(text.trim())

export const hasWebScheme = (address: string): boolean => /^https?:\/\//i.test(address)

/** A full stop with something before it and an ending of two characters or more, before the first slash. */
const beginsWithSiteName = (text: string): boolean => {
  const [name = ''] = text.split('/', 1)
  return !/\s/.test(name) && name.slice(1, -2).includes('.')
}

/** The address for what a person or the AI typed; null when the browser never opens it. */
export const toBrowserUrl = (input: string): string | null => {
  const text = input.trim()
  if (!text || isBlockedUrl(text)) return null
  if (hasWebScheme(text)) return text
  if (THIS_PC.test(text)) return `http://${text}`
  if (beginsWithSiteName(text)) return `https://${text}`
  // Half a character cannot be encoded.
  return `${SEARCH_ORIGIN}/search?q=${encodeURIComponent(wellFormed(text))}`
}

/** Scheme, host and port; null for what is no address or belongs to no site. */
export const originOf = (address: string): string | null => {
  const origin = parseUrl(address)?.origin
  return origin && origin !== 'null' ? origin : null
}
