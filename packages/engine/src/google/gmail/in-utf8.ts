import { isUtf8 } from 'node:buffer'
import { allParts, header } from './message-parts'
import type { GmailMessage } from './records'

/** A text may come as its sender wrote it, which at Korean banks and offices is often the Korean code page. */
export const inUtf8 = async (message: GmailMessage): Promise<GmailMessage> => {
  for (const part of allParts(message.payload ?? {})) {
    const { mimeType = '', filename, body } = part
    if (!mimeType.startsWith('text/') || filename || !body?.data) continue
    const bytes = Buffer.from(body.data, 'base64url')
    if (isUtf8(bytes)) continue
    const { default: iconv } = await import('iconv-lite')
    const [, charset = ''] = /charset="?([\w-]+)/i.exec(header(part, 'Content-Type')) ?? []
    const known = iconv.encodingExists(charset) && !/^utf-?8$/i.test(charset)
    body.data = Buffer.from(iconv.decode(bytes, known ? charset : 'cp949')).toString('base64url')
  }
  return message
}
