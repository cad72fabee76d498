/*
 * Opens the store below the data directory, sweeps its forgotten uploads once at start, and
 * returns it beside the handlers that wrap it.
 */
import path from 'node:path'
import type { Area } from '../area'
import type { Core } from '../core'
import { AttachmentStore } from './attachment-store'
import { attachmentMethods } from './methods'

/** What the person attaches to messages. */
export const attachmentsArea = ({ dataDir, clock }: Core) => {
  const store = new AttachmentStore(path.join(dataDir, 'attachments'), clock)
  store.sweepUploads()
  return { store, methods: [attachmentMethods(store)] } satisfies Area & { store: AttachmentStore }
}
