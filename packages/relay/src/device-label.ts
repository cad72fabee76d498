/** Control characters, and characters that hide text or change its direction. */
const UNSAFE_LABEL_CHARS = /[\p{Cc}\u200b-\u200f\u202a-\u202e\u2066-\u2069\ufeff]/gu
const MAX_CODE_POINTS = 64

/** Cleans the name that a device chose, so that it can be shown. */
export const sanitizeLabel = (raw: string, fallback = '기기'): string =>
  [...raw.replace(UNSAFE_LABEL_CHARS, '').trim()].slice(0, MAX_CODE_POINTS).join('').trim() || fallback
