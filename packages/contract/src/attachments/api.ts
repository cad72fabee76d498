import type { FileInput, ImageInput } from './attachment'

/** Uploads to the engine, and the attachments of sent messages. */
export interface AttachmentMethods {
  'upload.begin': (p: { name: string; mediaType: string; size: number }) => { id: string }
  /** `data` is base64; `received` counts the bytes of all pieces so far. */
  'upload.chunk': (p: { id: string; offset: number; data: string }) => { received: number }
  'upload.abort': (p: { id: string }) => { ok: true }
  'attachment.read': (p: { id: string }) => ImageInput
  'attachment.file': (p: { id: string }) => FileInput
}
