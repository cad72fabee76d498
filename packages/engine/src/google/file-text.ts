import { isUtf8 } from 'node:buffer'

const UTF_16 = new Map([
  ['fffe', 'utf-16le'],
  ['feff', 'utf-16be'],
])

/** What a text file says. Korean programs still write many in the Korean code page, and some in UTF-16. */
export const fileText = async (bytes: Buffer): Promise<string> => {
  const marked = UTF_16.get(bytes.toString('hex', 0, 2))
  if (marked || isUtf8(bytes)) return new TextDecoder(marked).decode(bytes)
  // Node's own decoder reads many Korean letters wrongly.
  const korean = (await import('iconv-lite')).default.decode(bytes, 'cp949')
  return korean.includes('\uFFFD') ? bytes.toString() : korean
}
