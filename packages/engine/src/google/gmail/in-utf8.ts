import { isAscii, isUtf8 } from 'node:buffer'
import { allParts, header } from './message-parts'
import type { GmailMessage } from './records'

/** Encodings whose bytes are all ASCII, so that they would pass as UTF-8. */
const SEVEN_BIT = /^(?:(?:cs)?iso-?2022-?(jp|kr)|utf-?7$)/i

/** ISO-2022-KR is code page 949 without the highest bit. The bytes 0E and 0F switch it on and off. */
const withHighBits = (bytes: Buffer): Buffer => {
  let highBit = 0
  const letters = bytes.map((byte) => {
    if (byte === 0x0e || byte === 0x0f) highBit = byte === 0x0e ? 0x80 : 0
    return byte > 0x20 ? byte | highBit : byte
  })
  return Buffer.from(letters.filter((byte) => byte !== 0x0e && byte !== 0x0f))
}

/**
 * Decodes text that Gmail has not converted. An unknown encoding, or a false declaration as UTF-8, is taken for code
 * page 949, which is common in Korea.
 */
const decode = async (bytes: Buffer, charset: string): Promise<string> => {
  const { default: iconv } = await import('iconv-lite')
  const [, country] = SEVEN_BIT.exec(charset) ?? []
  if (country && /jp/i.test(country)) return new TextDecoder('iso-2022-jp').decode(bytes)
  if (country) return iconv.decode(withHighBits(bytes), 'cp949').replace('\x1b$)C', '')
  const known = iconv.encodingExists(charset) && !/^utf-?8$/i.test(charset)
  return iconv.decode(bytes, known ? charset : 'cp949')
}

/**
 * Converts the message's texts to UTF-8. Gmail passes some on in the sender's encoding, which at Korean banks and
 * offices is often code page 949.
 */
export const inUtf8 = async (message: GmailMessage): Promise<GmailMessage> => {
  for (const part of allParts(message.payload ?? {})) {
    const { mimeType = '', filename, body } = part
    if (!mimeType.startsWith('text/') || filename || !body?.data) continue
    const bytes = Buffer.from(body.data, 'base64url')
    const [, charset = ''] = /charset="?([\w-]+)/i.exec(header(part, 'Content-Type')) ?? []
    // In a 7-bit encoding, text that Gmail has not converted is all ASCII.
    const isConverted = SEVEN_BIT.test(charset) ? !isAscii(bytes) : isUtf8(bytes)
    if (isConverted) continue
    body.data = Buffer.from(await decode(bytes, charset)).toString('base64url')
  }
  return message
}
