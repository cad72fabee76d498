/** Channels from 0 to 255, where `a` 255 is opaque. */
export interface Color {
  r: number
  g: number
  b: number
  a: number
}

const FORM = /^#(?:[0-9a-f]{3}|[0-9a-f]{6}|[0-9a-f]{8})$/i

/** Parses "#f80", "#ff8800" and "#ff880080". */
export const parseColor = (value: unknown): Color | null => {
  const text = typeof value === 'string' ? value.trim() : ''
  if (!FORM.test(text)) return null
  const digits = text.length === 4 ? text.slice(1).replace(/./g, '$&$&') : text.slice(1)
  const number = Number.parseInt(digits.padEnd(8, 'f'), 16)
  return { r: number >>> 24, g: (number >>> 16) & 255, b: (number >>> 8) & 255, a: number & 255 }
}
