// What a Gmail message holds: headers, text and files.
import type { FilePart } from '@pelmoria/contract'
import { UNKNOWN_TYPE } from '../mime-types'
import type { GmailMessage, GmailPart } from './records'

/** Empty when the header is missing. */
export const header = (payload: GmailPart | undefined, wanted: string): string =>
  payload?.headers?.find(({ name }) => name.toLowerCase() === wanted.toLowerCase())?.value ?? ''

export const hasLabel = ({ labelIds = [] }: GmailMessage, label: string): boolean => labelIds.includes(label)

/** Those that mails hold. Newsletters fill the line that a list shows with invisible ones. */
const ENTITIES: Record<string, string> = {
  nbsp: ' ',
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
  amp: '&',
  middot: '·',
  bull: '•',
  hellip: '…',
  ndash: '–',
  mdash: '—',
  lsquo: '‘',
  rsquo: '’',
  ldquo: '“',
  rdquo: '”',
  laquo: '«',
  raquo: '»',
  copy: '©',
  reg: '®',
  trade: '™',
  times: '×',
  deg: '°',
  zwnj: '',
  shy: '',
}

const letterOf = (entity: string, name: string): string => {
  const code = Number(name.replace(/^#(x?)/i, (_, hex) => (hex ? '0x' : '')))
  return ENTITIES[name] ?? (code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : entity)
}

/** Stands where a block begins or ends, which makes a new line only between two texts. */
const EDGE = '\u0001'
const BLOCKS =
  /<(?:p|div|tr|li|h\d|\/?(?:blockquote|center|section|article|header|footer|address|d[dt]|hr|table|[uo]l))\b/gi

const linesOf = (line: string): string =>
  line
    .split(EDGE)
    .map((piece) => piece.replace(/ {2,}/g, ' ').trim())
    .filter(Boolean)
    .join('\n')

/**
 * Line breaks and blanks of the source only lay it out, except in "pre". Anyone can send a mail, so no pattern here may
 * search to the end and fail: that would take quadratic time.
 */
export const htmlToText = (html: string): string =>
  html
    .replace(/<(script|style|title)\b[\s\S]*?(?:<\/\1\s*>|$)|<!--[\s\S]*?(?:-->|$)/gi, '')
    .replace(/<pre\b[\s\S]*?(?:<\/pre\s*>|$)/gi, (text) => text.replace(/\r?\n/g, '<br>'))
    .replace(/[\t\r\n\f]+/g, ' ')
    .replace(/<br\b[^<>]*>|<\/(?:p|div|tr|li|h\d)\s*>/gi, '\n')
    .replace(BLOCKS, `${EDGE}$&`)
    .replace(/<\/t[dh]\s*>/gi, ' ')
    .replace(/<[^>]*(>|$)/g, (tag, end) => (end ? '' : tag))
    .replace(/&([a-z]{2,6}|#\d{1,7}|#[xX][\da-fA-F]{1,6});/g, letterOf)
    .split('\n')
    .map(linesOf)
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()

export const allParts = (part: GmailPart): GmailPart[] => [part, ...(part.parts ?? []).flatMap(allParts)]

/** What was written in a part. A picture between two paragraphs makes several texts of them. */
const textOf = ({ mimeType, filename, body, parts = [] }: GmailPart): string => {
  if (filename || mimeType === 'message/rfc822') return ''
  const own = Buffer.from(body?.data ?? '', 'base64url').toString()
  if (mimeType === 'text/plain') return own
  if (mimeType === 'text/html') return htmlToText(own)

  const texts = parts.map(textOf)
  // Many senders put a blank plain part beside the HTML.
  const isPlain = (at: number) => parts[at]?.mimeType === 'text/plain' && /\S/.test(texts[at] ?? '')
  if (mimeType === 'multipart/alternative')
    return texts.find((_, at) => isPlain(at)) ?? texts.find((text) => /\S/.test(text)) ?? ''
  // Some scripts do not mark their two forms of one text as alternatives.
  const repeats = (at: number) => parts[at]?.mimeType === 'text/html' && isPlain(at - 1)
  return texts.filter((text, at) => /\S/.test(text) && !repeats(at)).join('\n')
}

export const bodyOf = (payload: GmailPart = {}): { text: string; attachments: string[] } => {
  const parts = allParts(payload)
  // A mail that only passes others on is read as these.
  const others = () => parts.flatMap((part) => (part.mimeType === 'message/rfc822' ? (part.parts ?? []) : []))
  return {
    text: textOf(payload) || textOf({ parts: others() }),
    attachments: parts.flatMap(({ filename }) => filename?.normalize('NFC') || []),
  }
}

/** The parts that are files. What lies inside a file, such as a forwarded mail, is not looked at. */
export const namedParts = (part: GmailPart = {}): GmailPart[] =>
  part.filename ? [part] : (part.parts ?? []).flatMap((child) => namedParts(child))

/** A Mac takes Korean letters in names apart; other systems show, and agents write, whole ones. */
export const filePartOf = ({ partId = '', filename = '', body, mimeType }: GmailPart): FilePart => ({
  partId,
  name: filename.normalize('NFC'),
  size: body?.size ?? 0,
  mimeType: mimeType || UNKNOWN_TYPE,
})

export const fileParts = (payload?: GmailPart): FilePart[] =>
  namedParts(payload)
    .filter(({ partId }) => partId !== undefined)
    .map(filePartOf)
