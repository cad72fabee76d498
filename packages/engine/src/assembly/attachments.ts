/*
 * Opens the store for attachments in its own folder under the data folder, and builds the methods
 * that work on it.
 */
import path from 'node:path'
import { AttachmentStore, attachmentMethods } from '../attachments'
import type { EngineCore } from './engine-core'

export type Attachments = ReturnType<typeof createAttachments>

/** What the person attaches to messages. */
export const createAttachments = ({ dataDir, clock }: EngineCore) => {
  const store = new AttachmentStore(path.join(dataDir, 'attachments'), clock)
  // Called before the methods exist, so no request through them can come ahead of it.
  store.sweepUploads()
  return { store, methods: [attachmentMethods(store)] }
}
