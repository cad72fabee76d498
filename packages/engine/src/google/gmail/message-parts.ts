// What a Gmail message holds: headers, text and files.
import { type FilePart, UNKNOWN_TYPE } from '@pelmoria/contract'
import type { GmailMessage, GmailPart } from './records'

/** Empty when the header is missing. */
export const header = (payload: GmailPart | undefined, wanted: string): string =>
  payload?.headers?.find(({ name }) => name.toLowerCase() === wanted.toLowerCase())?.value ?? ''

export const hasLabel = ({ labelIds = [] }: GmailMessage, label: string): boolean => labelIds.includes(label)

export const allParts = (part: GmailPart): GmailPart[] => [part, ...(part.parts ?? []).flatMap(allParts)]

/** What was written in a part. A picture between two paragraphs makes several texts of them. */
const textOf = async ({ mimeType, filename, body, parts = [] }: GmailPart): Promise<string> => {
  if (filename || mimeType === 'message/rfc822') return ''
  const own = Buffer.from(body?.data ?? '', 'base64url').toString()
  if (mimeType === 'text/plain') return own
  if (mimeType === 'text/html') return (await import('./html-to-text')).htmlToText(own)

  const texts = await Promise.all(parts.map(textOf))
  // Many senders put a blank plain part beside the HTML.
  const isPlain = (at: number) => parts[at]?.mimeType === 'text/plain' && /\S/.test(texts[at] ?? '')
  if (mimeType === 'multipart/alternative')
    return texts.find((_, at) => isPlain(at)) ?? texts.find((text) => /\S/.test(text)) ?? ''
  // Some scripts do not mark their two forms of one text as alternatives.
  const repeats = (at: number) => parts[at]?.mimeType === 'text/html' && isPlain(at - 1)
  return texts.filter((text, at) => /\S/.test(text) && !repeats(at)).join('\n')
}

export const bodyOf = async (payload: GmailPart = {}): Promise<{ text: string; attachments: string[] }> => {
  const parts = allParts(payload)
  // A mail that only passes others on is read as these.
  const others = () => parts.flatMap((part) => (part.mimeType === 'message/rfc822' ? (part.parts ?? []) : []))
  return {
    text: (await textOf(payload)) || (await textOf({ parts: others() })),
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
