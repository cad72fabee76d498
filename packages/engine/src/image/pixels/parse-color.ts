/** Red, green, blue and alpha, 0 to 255 each. */
export type Color = readonly [r: number, g: number, b: number, a: number]

const HEX = /^#(?:[\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i

/** Reads "#f80", "#ff8800" and "#ff880080"; null for anything else. */
export const parseColor = (value: unknown): Color | null => {
  const text = typeof value === 'string' ? value.trim() : ''
  if (!HEX.test(text)) return null
  const digits = text.length === 4 ? text.slice(1).replace(/./g, '$&$&') : text.slice(1)
  const [r, g, b, a] = Buffer.from(digits.padEnd(8, 'f'), 'hex')
  return [r, g, b, a] as Color
}
