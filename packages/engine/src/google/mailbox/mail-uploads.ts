import { readFile } from 'node:fs/promises'
import { typeOfName } from '@pelmoria/contract'
import type { AttachmentStore } from '../../attachments'
import { checkSizes } from '../gmail/mail-files'
import type { MailFile } from '../gmail/mime'

/** Turns finished uploads into files of a mail. They are removed from the attachment store even if the mail fails. */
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
