export { AttachmentStore, type StoredFile } from './attachment-store'
export { filesNote, imagesNote } from './texts'
