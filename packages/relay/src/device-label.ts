/** Control characters, and those that hide text or turn its direction. */
const UNSAFE_LABEL_CHARS = /[\p{Cc}\u200b-\u200f\u202a-\u202e\u2066-\u2069\ufeff]/gu
const MAX_CODE_POINTS = 64

/** The name that a device gave itself, fit to be shown. */
export const sanitizeLabel = (raw: string, fallback = '기기'): string =>
  [...raw.replace(UNSAFE_LABEL_CHARS, '').trim()].slice(0, MAX_CODE_POINTS).join('').trim() || fallback
