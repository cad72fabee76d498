export { AttachmentStore, type StoredFile } from './attachment-store'
export { filesNote } from './texts'
