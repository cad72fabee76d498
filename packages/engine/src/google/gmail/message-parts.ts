// Reads headers, text and files from a Gmail message.
import { type FilePart, UNKNOWN_TYPE } from '@pelmoria/contract'
import type { GmailMessage, GmailPart } from './records'

/** Empty when the header is missing. */
export const header = (payload: GmailPart | undefined, wanted: string): string =>
  payload?.headers?.find(({ name }) => name.toLowerCase() === wanted.toLowerCase())?.value ?? ''

export const hasLabel = ({ labelIds = [] }: GmailMessage, label: string): boolean => labelIds.includes(label)

export const allParts = (part: GmailPart): GmailPart[] => [part, ...(part.parts ?? []).flatMap(allParts)]

/**
 * The text of a part and its children. Mail programs split a text at each inserted picture, so the pieces are joined.
 */
const textOf = async ({ mimeType, filename, body, parts = [] }: GmailPart): Promise<string> => {
  if (filename || mimeType === 'message/rfc822') return ''
  const own = Buffer.from(body?.data ?? '', 'base64url').toString()
  if (mimeType === 'text/plain') return own
  if (mimeType === 'text/html') return (await import('./html-to-text')).htmlToText(own)

  const texts = await Promise.all(parts.map(textOf))
  // Many senders add an empty plain-text part beside the HTML.
  const isPlain = (at: number) => parts[at]?.mimeType === 'text/plain' && /\S/.test(texts[at] ?? '')
  if (mimeType === 'multipart/alternative')
    return texts.find((_, at) => isPlain(at)) ?? texts.find((text) => /\S/.test(text)) ?? ''
  // Some scripts send the same text as plain text and as HTML, without marking them as alternatives.
  const repeatsPlainText = (at: number) => parts[at]?.mimeType === 'text/html' && isPlain(at - 1)
  return texts.filter((text, at) => /\S/.test(text) && !repeatsPlainText(at)).join('\n')
}

export const bodyOf = async (payload: GmailPart = {}): Promise<{ text: string; attachments: string[] }> => {
  const parts = allParts(payload)
  // If a mail has no text of its own, the text of the mails that it forwards is used.
  const forwardedParts = () =>
    parts.flatMap((part) => (part.mimeType === 'message/rfc822' ? (part.parts ?? []) : []))
  return {
    text: (await textOf(payload)) || (await textOf({ parts: forwardedParts() })),
    attachments: parts.flatMap(({ filename }) => filename?.normalize('NFC') || []),
  }
}

/** The parts that are files. Files within a file, such as a forwarded mail, are not listed. */
export const namedParts = (part: GmailPart = {}): GmailPart[] =>
  part.filename ? [part] : (part.parts ?? []).flatMap((child) => namedParts(child))

/** macOS splits Korean letters in file names into parts. They are joined, as other systems and agents write them. */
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
