import { readFile } from 'node:fs/promises'
import { typeOfName } from '@pelmoria/contract'
import type { AttachmentStore } from '../../attachments'
import { checkSizes } from '../gmail/mail-files'
import type { MailFile } from '../gmail/mime'

/** Finished uploads as the files of a mail. They leave the attachment store whatever happens next. */
export const takeMailUploads = async (store: AttachmentStore, ids: string[]): Promise<MailFile[]> => {
  const taken = store.takeUploads(ids, (files) => files)
  try {
    checkSizes(taken.map(({ ref }) => ref.size))
    return await Promise.all(
      taken.map(async ({ ref: { name, mediaType }, path }) => ({
        name,
        mimeType: mediaType || typeOfName(name),
        data: await readFile(path),
      })),
    )
  } finally {
    store.remove(taken.map(({ ref }) => ref.id))
  }
}
