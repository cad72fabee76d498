import { readFile } from 'node:fs/promises'
import type { AttachmentStore } from '../../attachments'
import { checkSizes } from '../gmail/mail-files'
import type { MailFile } from '../gmail/mime'
import { mimeOf } from '../mime-types'

/** Finished uploads as the files of a mail. They leave the attachment store whatever happens next. */
export const takeMailUploads = async (store: AttachmentStore, ids: string[]): Promise<MailFile[]> => {
  const taken = store.takeUploads(ids, (files) => files)
  try {
    checkSizes(taken.map(({ ref }) => ref.size))
    return await Promise.all(
      taken.map(async ({ ref: { name, mediaType }, path }) => ({
        name,
        mimeType: mediaType || mimeOf(name),
        data: await readFile(path),
      })),
    )
  } finally {
    store.remove(taken.map(({ ref }) => ref.id))
  }
}
