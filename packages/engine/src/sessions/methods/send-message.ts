/*
 * Checks a message's attachments, then finds the session and passes both to it through the
 * attachment store. The answer holds the message's id and its number of files.
 */
import {
  checkFiles,
  checkImages,
  type MessageAttachments,
  type MethodParams,
  type MethodResult,
} from '@pelmoria/contract'
import type { AttachmentStore } from '../../attachments'
import type { Session } from '../session'

/** Sends a message of the person with its attachments. Everything is validated before anything is stored. */
export const sendMessage = (
  find: () => Session,
  attachments: AttachmentStore,
  { text, now, ...attached }: MethodParams<'zun.send'>,
  more: { projects?: string[]; aiNote?: string } = {},
): MethodResult<'zun.send'> => {
  // Comes before `find` and `takeUploads`, so a refused attachment leaves session and uploads
  // untouched.
  const { images, files, uploads } = checkAttachments(attached)
  const session = find()
  // Images are not counted: two images, one file and two uploads give `files: 3`.
  return attachments.takeUploads(uploads, (uploaded) => ({
    messageId: session.send(text, { ...more, typed: true, now: now === true, images, files, uploaded }),
    files: files.length + uploaded.length,
  }))
}

const checkAttachments = (attached: MessageAttachments): Required<MessageAttachments> => {
  const images = checkImages(attached.images)
  return { images, ...checkFiles(attached.files, images, attached.uploads) }
}
