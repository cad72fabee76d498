/*
 * Maps the attachment calls onto the store. Upload errors pass through as the store throws them,
 * while both reads turn its null into an error with a text of its own.
 */
import { ATTACHMENT_COPY, type AttachmentMethods } from '@pelmoria/contract'
import type { Handlers } from '../core'
import type { AttachmentStore } from './attachment-store'

export const attachmentMethods = (attachments: AttachmentStore): Handlers<AttachmentMethods> => ({
  'upload.begin': (file) => attachments.beginUpload(file),
  'upload.chunk': (chunk) => attachments.chunkUpload(chunk),
  'upload.abort': ({ id }) => {
    // Aborting an unknown upload does nothing, so a repeated abort is answered with ok too.
    attachments.abortUpload(id)
    return { ok: true }
  },
  'attachment.read': ({ id }) => orThrow(attachments.read(id), ATTACHMENT_COPY.unknown),
  'attachment.file': async ({ id }) => orThrow(await attachments.readFile(id), ATTACHMENT_COPY.fileUnknown),
})

const orThrow = <Stored>(stored: Stored | null, otherwise: string): Stored => {
  if (stored === null) throw new Error(otherwise)
  return stored
}
