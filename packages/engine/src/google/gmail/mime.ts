// Writes an outgoing mail as an Internet message: plain text in UTF-8, with files as attachments.
import { isUtf8 } from 'node:buffer'
import { randomBytes } from 'node:crypto'
import { UNKNOWN_TYPE } from '@pelmoria/contract'
import { entriesOf } from './addresses'

export interface OutgoingMail {
  /** Addresses, separated by commas. */
  to: string
  cc?: string
  bcc?: string
  subject: string
  body: string
  /** The Gmail id of the message that it answers. */
  replyTo?: string
  /** Paths of files on this PC. */
  attachments?: string[]
}

export interface MailFile {
  /** Only for a file that came from Gmail. */
  partId?: string
  name: string
  mimeType: string
  data: Buffer
}

/** The "Message-ID" and "References" headers of the answered message. */
export interface ReplyRefs {
  messageId: string
  references: string
}

interface MimeOptions {
  /** Marks the draft as written by an agent. Agents may replace only such drafts. */
  mark?: boolean
  files?: MailFile[]
}

export const DRAFT_MARK = { name: 'X-Pelmoria-Draft', value: '1' }

const CRLF = '\r\n'
const LINE_LENGTH = 76

const oneLine = (text: string): string => text.replace(/[\r\n]+/g, ' ').trim()

const isPrintableAscii = (text: string): boolean => /^[ -~]*$/.test(text)

const encodeWord = (text: string): string =>
  isPrintableAscii(text) ? text : `=?UTF-8?B?${Buffer.from(text).toString('base64')}?=`

const msgIds = (text: string): string[] => text.match(/<[^\s<>]+>/g) ?? []

const fileName = (name: string): string => {
  const safe = name.normalize('NFC').replace(/["\\\x7f]|[^ -\u{10FFFF}]/gu, '_')
  return [...safe.trim()].slice(0, 200).join('') || 'file'
}

/** Encodes a file name for the parameter `filename*`, as RFC 5987 defines it. */
const ext5987 = (name: string): string => {
  const encoded = [...Buffer.from(name)].map((byte) => {
    const letter = String.fromCharCode(byte)
    return /[\w.!~-]/.test(letter) ? letter : `%${byte.toString(16).toUpperCase().padStart(2, '0')}`
  })
  return `UTF-8''${encoded.join('')}`
}

/** Inserts the line breaks within one buffer: a regular expression would block the engine on a large file. */
const b64lines = (bytes: Buffer): Buffer => {
  const text = bytes.toString('base64')
  const breaks = Math.floor(text.length / LINE_LENGTH)
  const lines = Buffer.allocUnsafe(text.length + breaks * 2)
  lines.write(text, 'latin1')
  for (let line = breaks; line > 0; line--) {
    const start = line * (LINE_LENGTH + 2)
    lines.copyWithin(start, line * LINE_LENGTH, Math.min((line + 1) * LINE_LENGTH, text.length))
    lines[start - 2] = 13
    lines[start - 1] = 10
  }
  return lines
}

const unquote = (name: string): string =>
  name.replace(/(?<!\\)"((?:[^"\\]|\\.)*)"/g, (_, quoted: string) => quoted.replace(/\\(.)/g, '$1'))

const encodeComments = (text: string): string => text.replace(/(?<=\()[^()]+(?=\))/g, encodeWord)

const encodeEntry = (entry: string): string => {
  const bracket = entry.lastIndexOf('<')
  if (bracket < 0) return entry.includes('@') ? encodeComments(entry) : encodeWord(entry)
  const name = entry.slice(0, bracket)
  const address = encodeComments(entry.slice(bracket))
  if (!isPrintableAscii(name)) return `${encodeWord(unquote(name.trim()))} ${address}`
  // A name may contain these characters only in quotes.
  return /[[\]:@]/.test(name) && !/["()\\]/.test(name) ? `"${name.trim()}" ${address}` : name + address
}

/** Invisible formatting characters. Text that is copied from web pages often contains them. */
const INVISIBLE = /\p{Cf}/gu

/** Headers are ASCII, so names in other letters become encoded words. */
const addressList = (value = ''): string =>
  entriesOf(oneLine(value.replace(INVISIBLE, '')))
    .map(encodeEntry)
    .join(', ')

const threadingHeaders = (reply?: ReplyRefs): string[] => {
  const [id] = msgIds(reply?.messageId ?? '')
  if (!reply || !id) return []
  const earlier = msgIds(reply.references).filter((other) => other !== id)
  return [`In-Reply-To: ${id}`, `References: ${[...earlier, id].join(' ')}`]
}

type Line = string | Buffer

const base64Content = (bytes: Buffer): Line[] => ['Content-Transfer-Encoding: base64', '', b64lines(bytes)]

const filePart = ({ name: given, mimeType, data }: MailFile): Line[] => {
  const name = fileName(given)
  // A mail as an attachment must not be sent in base64, or it arrives empty. So its type is replaced.
  const type = /^(?!message\/|multipart\/)[\w.+-]+\/[\w.+-]+$/i.test(mimeType) ? mimeType : UNKNOWN_TYPE
  // Without a charset a text counts as ASCII, and phones garble its Korean letters.
  const charset = type.startsWith('text/') && isUtf8(data) ? 'charset=UTF-8; ' : ''
  return [
    `Content-Type: ${type}; ${charset}name="${encodeWord(name)}"`,
    `Content-Disposition: attachment; filename="${encodeWord(name)}"; filename*=${ext5987(name)}`,
    ...base64Content(data),
  ]
}

const multipartMixed = (parts: Line[][]): Line[] => {
  const boundary = `=_pelmoria_${randomBytes(12).toString('hex')}`
  return [
    `Content-Type: multipart/mixed; boundary="${boundary}"`,
    '',
    ...parts.flatMap((part) => [`--${boundary}`, ...part]),
    `--${boundary}--`,
    '',
  ]
}

export const mimeBytes = (
  mail: OutgoingMail,
  from: string,
  reply?: ReplyRefs,
  { mark, files = [] }: MimeOptions = {},
): Buffer => {
  const recipients = Object.entries({
    To: addressList(mail.to),
    Cc: addressList(mail.cc),
    Bcc: addressList(mail.bcc),
  })
  const text = ['Content-Type: text/plain; charset=UTF-8', ...base64Content(Buffer.from(mail.body))]
  const lines = [
    `From: ${oneLine(from)}`,
    ...recipients.flatMap(([name, value]) => (value ? `${name}: ${value}` : [])),
    `Subject: ${encodeWord(oneLine(mail.subject))}`,
    ...threadingHeaders(reply),
    ...(mark ? [`${DRAFT_MARK.name}: ${DRAFT_MARK.value}`] : []),
    'MIME-Version: 1.0',
    ...(files.length === 0 ? text : multipartMixed([text, ...files.map(filePart)])),
  ]
  const pieces = lines.flatMap((line) => [CRLF, line]).slice(1)
  return Buffer.concat(pieces.map((piece) => (typeof piece === 'string' ? Buffer.from(piece) : piece)))
}

/** The message in the form of Gmail's `raw`. */
export const buildMime = (...args: Parameters<typeof mimeBytes>): string =>
  mimeBytes(...args).toString('base64url')
