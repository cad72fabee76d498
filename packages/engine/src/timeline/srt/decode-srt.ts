import iconv from 'iconv-lite'
import { SRT_COPY } from './texts'

const decodeStrictly = (encoding: string, bytes: Uint8Array): string | null => {
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes)
  } catch {
    return null
  }
}

/** Uses iconv, since Node's own decoder reads many Korean letters wrongly without an error. */
const decodeKorean = (bytes: Uint8Array): string | null => {
  const text = iconv.decode(Buffer.from(bytes), 'cp949')
  return text.includes('\uFFFD') ? null : text
}

/** Decodes UTF-8, else UTF-16 with a byte-order mark, else code page 949. */
export const decodeSrt = (bytes: Uint8Array): string => {
  const utf8 = decodeStrictly('utf-8', bytes)
  if (utf8 !== null) return utf8
  const utf16Encoding = bytes[0] === 0xff && bytes[1] === 0xfe ? 'utf-16le' : 'utf-16be'
  const isUtf16 = utf16Encoding === 'utf-16le' || (bytes[0] === 0xfe && bytes[1] === 0xff)
  const text = isUtf16 ? decodeStrictly(utf16Encoding, bytes) : decodeKorean(bytes)
  if (text === null) throw new Error(SRT_COPY.encoding)
  return text
}
