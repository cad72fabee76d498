import type { ImageInput, ImageRef, MessageMeta } from '@pelmoria/contract'
import { filesNote, imagesNote, type StoredFile } from '../../attachments'
import type { SessionState } from '../state/session-state'
import { RESUME_PROMPT } from '../texts'
import type { Attaching } from './send-options'

interface Attached {
  images: ImageRef[]
  files: StoredFile[]
}

export const storeAttached = (
  { deps: { attachments } }: SessionState,
  { images = [], files = [], uploaded = [] }: Attaching,
): Attached => ({
  images: images.map((image) => attachments.save(image)),
  files: [...files.map((file) => attachments.saveFile(file)), ...uploaded],
})

/** The meta of a message, with what is attached to it. */
export const withAttached = (
  meta: MessageMeta | undefined,
  { images, files }: Attached,
): MessageMeta | undefined =>
  images.length + files.length === 0
    ? meta
    : {
        ...meta,
        ...(images.length > 0 && { images }),
        ...(files.length > 0 && { files: files.map(({ ref }) => ref) }),
      }

/** Pictures are read when an agent gets them, however long their message has waited. */
export const readImages = ({ deps }: SessionState, images: readonly ImageRef[]): ImageInput[] =>
  images.flatMap(({ id }) => deps.attachments.read(id) ?? []) // The person may have cleared them away.

/** Claude Code tells its agent by itself where the pictures lie; the others show them and nothing more. */
export const withImagePaths = (
  { providerId, deps }: SessionState,
  text: string,
  images: readonly ImageRef[],
): string =>
  providerId === 'claude'
    ? text
    : text + imagesNote(images.flatMap(({ id }) => deps.attachments.findImage(id)?.path ?? []))

/** What an agent was last asked, for another one that knows nothing of it; null when that was only to go on. */
export const latestQuestion = ({
  key,
  deps,
}: SessionState): { text: string; images: readonly ImageRef[] } | null => {
  const { tables, attachments } = deps
  const question = tables.messages.latestQuestion(key, RESUME_PROMPT)
  if (!question) return null
  const { images = [], files = [] } = question.meta ?? {}
  const note = filesNote(files.map((ref) => ({ ref, path: attachments.pathOf(ref) })))
  return { text: question.text + note, images }
}
