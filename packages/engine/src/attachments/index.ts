export { AttachmentStore, type StoredFile } from './attachment-store'
export { attachmentMethods } from './methods'
export { filesNote } from './texts'
