/*
 * Searches mail, reads one mail with its body, compares a stored text with a given one, and
 * fetches attached files. The file functions share one path: a fresh full read of the message
 * gives its named parts, and the bytes of a part are then fetched with the attachment id from that
 * same read. The code that saves drafts uses the comparison to find a text that is already stored,
 * and the file reads to carry attachments over. The mailbox is only read here; `readAttachments`
 * also writes files to this PC.
 */
import path from 'node:path'
import { decodeText } from '../../core'
import { DOWNLOAD_MAX, distinctNames, markDownloaded, saveDownload } from '../downloads'
import { cut, GoogleApiError, type GoogleApiHandle, orGone, pageSize, TEXT_MAX } from '../google-api'
import { isText } from '../is-text'
import { READ_ATTACH_COPY } from '../texts'
import { checkSizes } from './mail-files'
import { bodyOf, filePartOf, hasLabel, header, namedParts } from './message-parts'
import type { MailFile } from './mime'
import type { GmailPart } from './records'
import { getMessage, listMessageIds, partBytes, threadDrafts } from './requests'

/** The date in this PC's time zone. In the sender's, an agent could take this morning's mail for yesterday's. */
const dateOf = (payload: GmailPart | undefined): string => {
  const written = header(payload, 'Date')
  const date = new Date(written)
  // A date that cannot be parsed is shown as the sender wrote it.
  return Number.isNaN(date.getTime()) ? written : date.toString()
}

export const searchMail = async (api: GoogleApiHandle, query: string, max = 10) => {
  // `pageSize` keeps the count between 1 and 50, so 0 asks for 1 and 200 for 50.
  const refs = await listMessageIds(api, query, pageSize(max, 50))
  // The list holds only ids, so each mail needs its own read. One deleted in between becomes null
  // and is dropped below; any other error fails the whole search.
  const messages = await Promise.all(
    refs.map(({ id }) => getMessage(api, id, 'metadata', ['From', 'To', 'Subject', 'Date']).catch(orGone)),
  )
  return messages
    .filter((message) => message !== null)
    .map((message) => ({
      id: message.id,
      threadId: message.threadId,
      from: header(message.payload, 'From'),
      to: header(message.payload, 'To'),
      subject: header(message.payload, 'Subject'),
      date: dateOf(message.payload),
      snippet: message.snippet ?? '',
      unread: hasLabel(message, 'UNREAD'),
    }))
}

export const readMail = async (api: GoogleApiHandle, messageId: string) => {
  const { id, threadId, payload } = await getMessage(api, messageId, 'full')
  const { text, attachments } = await bodyOf(payload)
  return {
    id,
    threadId,
    from: header(payload, 'From'),
    to: header(payload, 'To'),
    cc: header(payload, 'Cc'),
    subject: header(payload, 'Subject'),
    date: dateOf(payload),
    body: cut(text),
    attachments,
  }
}

export const hasExactText = async (
  api: GoogleApiHandle,
  messageId: string,
  text: string,
): Promise<boolean> => {
  // A deleted message gives null here, so the comparison goes on without a payload. Errors other
  // than 404 still reach the caller.
  const message = await getMessage(api, messageId, 'full').catch(orGone)
  const { text: found } = await bodyOf(message?.payload)
  // Mail ends its lines with CRLF, so "Hi\r\nBob\r\n" equals "Hi\nBob". Only the stored side loses
  // its "\r"; `text` must come with plain "\n".
  return found.replaceAll('\r', '').trim() === text.trim()
}

/** The thread's drafts with exactly this text, such as one from a save whose answer was lost. */
export const draftsWithText = async (
  api: GoogleApiHandle,
  threadId: string,
  text: string,
): Promise<string[]> => {
  const found: string[] = []
  for (const [messageId, draftId] of await threadDrafts(api, threadId)) {
    // Compares by message id but collects the draft id, because the message id changes with every
    // write.
    if (await hasExactText(api, messageId, text)) found.push(draftId)
  }
  return found
}

const filePartsOf = async (api: GoogleApiHandle, messageId: string) =>
  namedParts((await getMessage(api, messageId, 'full')).payload)

/**
 * `part` must come from a read made just before, since its attachment id belongs to that read.
 */
const fetchFile = async (api: GoogleApiHandle, messageId: string, part: GmailPart): Promise<MailFile> => {
  const { partId, name, mimeType } = filePartOf(part)
  return { partId, name, mimeType, data: await partBytes(api, messageId, part) }
}

export const messageFiles = async (api: GoogleApiHandle, messageId: string): Promise<MailFile[]> => {
  const files: MailFile[] = []
  for (const part of await filePartsOf(api, messageId)) files.push(await fetchFile(api, messageId, part))
  return files
}

export const messageFile = async (
  api: GoogleApiHandle,
  messageId: string,
  partId: string,
): Promise<MailFile | null> => {
  // Searches named parts only, so the id of a body part gives null, like an unknown id.
  const part = (await filePartsOf(api, messageId)).find((one) => one.partId === partId)
  if (!part) return null
  // Uses the size stated in the message, so the check comes before the download.
  checkSizes([filePartOf(part).size])
  return fetchFile(api, messageId, part)
}

interface AttachmentResult {
  name: string
  mimeType: string
  size: number
  /**
   * The content, shortened by `cut` if needed, or a note that the file is too big. Missing for
   * other files that are not text.
   */
  text?: string
  path?: string
}

/** For an agent: text files as text, other files and long texts saved on this PC. */
export const readAttachments = async (
  api: GoogleApiHandle,
  messageId: string,
  downloadDir: string,
  name?: string,
): Promise<AttachmentResult[]> => {
  const wanted = name?.normalize('NFC')
  const parts = await filePartsOf(api, messageId)
  // `parts`, `names` and `savedNames` are matched by index, so none of them may be filtered or
  // sorted alone.
  const names = parts.map((part) => filePartOf(part).name)
  if (parts.length === 0) throw new GoogleApiError(READ_ATTACH_COPY.none)
  if (wanted && !names.includes(wanted)) throw new GoogleApiError(READ_ATTACH_COPY.noName(wanted, names))
  // Computed for all files, so that a file's name does not depend on which ones were requested.
  const savedNames = distinctNames(names)

  const read = async (part: GmailPart, savedName: string): Promise<AttachmentResult> => {
    const { name, mimeType, size } = filePartOf(part)
    // A file over the limit gives a note instead of an error, so the other files are still
    // returned.
    if (size > DOWNLOAD_MAX) return { name, mimeType, size, text: READ_ATTACH_COPY.tooBig(name, size) }
    const bytes = await partBytes(api, messageId, part)
    const text = isText(mimeType) ? await decodeText(bytes) : undefined
    // `size` is now the number of bytes received, not the stated size. An empty text file still
    // gets its `text`, because only undefined leaves it out.
    const opened = { name, mimeType, size: bytes.length, ...(text !== undefined && { text: cut(text) }) }
    // A longer text, such as a year of card payments, is cut in the answer. So it is also saved as a file.
    if (text !== undefined && text.length <= TEXT_MAX) return opened
    // Reached by files that are not text and by long texts. A text of 60,001 characters is
    // answered with 60,000 and a note, while the file gets all its bytes.
    const file = await saveDownload(path.join(downloadDir, 'mail'), messageId, savedName, bytes)
    await markDownloaded(file)
    return { ...opened, path: file }
  }
  const results: AttachmentResult[] = []
  for (const [at, part] of parts.entries()) {
    // Two files with the same name are both returned when that name is wanted; their saved names
    // come from `distinctNames`. Without a name, every file is read, one after the other.
    if (!wanted || names[at] === wanted) results.push(await read(part, savedNames[at] ?? 'file'))
  }
  return results
}
