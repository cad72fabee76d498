// What a Gmail message holds: headers, text and files.
import type { FilePart } from '@pelmoria/contract'
import { UNKNOWN_TYPE } from '../mime-types'
import type { GmailMessage, GmailPart } from './records'

/** Empty when the header is missing. */
export const header = (payload: GmailPart | undefined, wanted: string): string =>
  payload?.headers?.find(({ name }) => name.toLowerCase() === wanted.toLowerCase())?.value ?? ''

export const hasLabel = ({ labelIds = [] }: GmailMessage, label: string): boolean => labelIds.includes(label)

const ENTITIES: Record<string, string> = { nbsp: ' ', lt: '<', gt: '>', quot: '"', '#39': "'", amp: '&' }

/** Anyone can send a mail, so no pattern here may search to the end and fail: that would take quadratic time. */
export const htmlToText = (html: string): string =>
  html
    .replace(/<(script|style)\b[\s\S]*?(?:<\/\1\s*>|$)/gi, '')
    .replace(/<br\s*\/?>|<\/(?:p|div|tr|li|h\d)\s*>/gi, '\n')
    .replace(/<[^>]*(>|$)/g, (tag, end) => (end ? '' : tag))
    .replace(/&(nbsp|lt|gt|quot|#39|amp);/g, (entity, name) => ENTITIES[name] ?? entity)
    .replace(/\n{3,}/g, '\n\n')
    .trim()

const allParts = (part: GmailPart): GmailPart[] => [part, ...(part.parts ?? []).flatMap(allParts)]

export const bodyOf = (payload: GmailPart = {}): { text: string; attachments: string[] } => {
  const parts = allParts(payload)
  const textsOf = (type: string) =>
    parts.flatMap(({ mimeType, filename, body }) =>
      mimeType === type && !filename && body?.data ? Buffer.from(body.data, 'base64url').toString() : [],
    )
  return {
    // Many senders put a blank plain part beside the HTML.
    text: textsOf('text/plain').find((plain) => plain.trim()) ?? htmlToText(textsOf('text/html')[0] ?? ''),
    attachments: parts.flatMap(({ filename }) => filename || []),
  }
}

/** The parts that are files. What lies inside a file, such as a forwarded mail, is not looked at. */
export const namedParts = (part: GmailPart = {}): GmailPart[] =>
  part.filename ? [part] : (part.parts ?? []).flatMap((child) => namedParts(child))

export const filePartOf = ({ partId = '', filename = '', body, mimeType }: GmailPart): FilePart => ({
  partId,
  name: filename,
  size: body?.size ?? 0,
  mimeType: mimeType || UNKNOWN_TYPE,
})

export const fileParts = (payload?: GmailPart): FilePart[] =>
  namedParts(payload)
    .filter(({ partId }) => partId !== undefined)
    .map(filePartOf)
