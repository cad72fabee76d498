import type { ChatMessage, ImageInput, ImageRef, MessageMeta } from '@pelmoria/contract'
import { filesNote, imagesNote, type StoredFile } from '../../attachments'
import type { SessionState } from '../state/session-state'
import { RESUME_PROMPT } from '../texts'
import type { Attaching } from './send-options'

/** A message of the person as an agent gets it. */
interface Question {
  text: string
  images: readonly ImageRef[]
}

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
export const latestQuestion = ({ key, deps }: SessionState): Question | null => {
  const question = deps.tables.messages.latestQuestion(key, RESUME_PROMPT)
  return question && asAsked(deps, question)
}

/** What an agent was asked before the given message; empty when that is out of reach. */
export const questionBefore = ({ key, deps }: SessionState, id: string): string => {
  const earlier = deps.tables.messages.before(id, key, 50)
  const question = earlier.findLast(({ role, text }) => role === 'user' && text !== RESUME_PROMPT)
  return question ? asAsked(deps, question).text : ''
}

/** What Gemini was told before the application's start and did not answer to the end, which it forgets. */
export const unheardBeforeStart = ({ key, providerId, deps }: SessionState): Question | null => {
  if (providerId !== 'gemini') return null
  const { turns, messages } = deps.tables
  const asked = turns.unanswered(key).flatMap((id) => {
    const message = messages.get(key, id) // one that was taken back is gone
    return message ? asAsked(deps, message) : []
  })
  if (asked.length === 0) return null
  return {
    text: asked.map(({ text }) => text).join('\n\n'),
    images: asked.flatMap(({ images }) => images),
  }
}

const asAsked = ({ attachments }: SessionState['deps'], { text, meta }: ChatMessage): Question => {
  const { images = [], files = [] } = meta ?? {}
  const note = filesNote(files.map((ref) => ({ ref, path: attachments.pathOf(ref) })))
  return { text: text + note, images }
}
