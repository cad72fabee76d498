/**
 * Writes a millisecond time followed by random bytes as the text of a UUID.
 */
const hex = (bytes: Iterable<number>): string =>
  [...bytes].map((byte) => byte.toString(16).padStart(2, '0')).join('')

/** A version 7 UUID: ids from one writer sort by creation time. */
export const clientMessageId = (
  now = Date.now(),
  random = crypto.getRandomValues(new Uint8Array(16)),
): string => {
  // The padding keeps the time at 12 digits, without which ids would not sort as text.
  const time = Math.max(0, Math.floor(now)).toString(16).padStart(12, '0')
  const bytes = hex(random)
  // Keeps six random bits below the fixed top bits 10: 0xff becomes 0xbf.
  const variant = hex([0x80 | ((random[8] ?? 0) & 0x3f)])
  return [
    time.slice(0, 8),
    time.slice(8),
    `7${bytes.slice(13, 16)}`,
    `${variant}${bytes.slice(18, 20)}`,
    bytes.slice(20),
  ].join('-')
}
