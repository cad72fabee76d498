import { isUtf8 } from 'node:buffer'
import { setImmediate as nextTurn } from 'node:timers/promises'

const UTF_16 = new Map([
  ['fffe', 'utf-16le'],
  ['feff', 'utf-16be'],
])
/** Decoding 5 MB at once would block the engine for a tenth of a second. */
const PIECE_BYTES = 256 * 1024

/** Decodes a text file. Many Korean programs still write code page 949, and some write UTF-16. */
export const decodeText = async (bytes: Buffer): Promise<string> => {
  const marked = UTF_16.get(bytes.toString('hex', 0, 2))
  if (marked || isUtf8(bytes)) return new TextDecoder(marked).decode(bytes)
  // Node's own decoder reads many Korean letters wrongly.
  const decoder = (await import('iconv-lite')).default.getDecoder('cp949')
  let korean = ''
  for (let at = 0; at < bytes.length; at += PIECE_BYTES) {
    korean += decoder.write(bytes.subarray(at, at + PIECE_BYTES))
    await nextTurn()
  }
  korean += decoder.end() ?? ''
  return korean.includes('\uFFFD') ? bytes.toString() : korean
}
