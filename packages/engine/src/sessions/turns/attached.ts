import type { ChatMessage, ImageInput, ImageRef, MessageMeta } from '@pelmoria/contract'
import { filesNote, imagesNote, type StoredFile } from '../../attachments'
import type { SessionState } from '../state/session-state'
import { RESUME_PROMPT } from '../texts'
import type { Attachments } from './send-options'

/** A message of the person as the agent gets it. */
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
  { images = [], files = [], uploaded = [] }: Attachments,
): Attached => ({
  images: images.map((image) => attachments.save(image)),
  files: [...files.map((file) => attachments.saveFile(file)), ...uploaded],
})

/** The meta of a message, with its attachments. */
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

/** Reads the pictures of a message. Called only when an agent gets the message, however long it has waited. */
export const readImages = ({ deps }: SessionState, images: readonly ImageRef[]): ImageInput[] =>
  images.flatMap(({ id }) => deps.attachments.read(id) ?? []) // The person may have deleted them.

/**
 * Adds the paths of the pictures. Claude Code does that by itself; the other programs only show the pictures to their
 * agent.
 */
export const withImagePaths = (
  { providerId, deps }: SessionState,
  text: string,
  images: readonly ImageRef[],
): string =>
  providerId === 'claude'
    ? text
    : text + imagesNote(images.flatMap(({ id }) => deps.attachments.findImage(id)?.path ?? []))

/** The latest question, for an agent that does not know it; null without one. Requests to continue are skipped. */
export const latestQuestion = ({ key, deps }: SessionState): Question | null => {
  const question = deps.tables.messages.latestQuestion(key, RESUME_PROMPT)
  return question && questionOf(deps, question)
}

/** The question before the given message; empty when it is not among the last 50 messages. */
export const questionBefore = ({ key, deps }: SessionState, id: string): string => {
  const earlier = deps.tables.messages.before(id, key, 50)
  const question = earlier.findLast(({ role, text }) => role === 'user' && text !== RESUME_PROMPT)
  return question ? questionOf(deps, question).text : ''
}

/**
 * Messages of the person from before the application's start that Gemini did not finish answering. Gemini's own record
 * does not contain them.
 */
export const unansweredBeforeStart = ({ key, providerId, deps }: SessionState): Question | null => {
  if (providerId !== 'gemini') return null
  const { turns, messages } = deps.tables
  const questions = turns.unanswered(key).flatMap((id) => {
    const message = messages.get(key, id) // null for a message that was taken back
    return message ? questionOf(deps, message) : []
  })
  if (questions.length === 0) return null
  return {
    text: questions.map(({ text }) => text).join('\n\n'),
    images: questions.flatMap(({ images }) => images),
  }
}

const questionOf = ({ attachments }: SessionState['deps'], { text, meta }: ChatMessage): Question => {
  const { images = [], files = [] } = meta ?? {}
  const note = filesNote(files.map((ref) => ({ ref, path: attachments.pathOf(ref) })))
  return { text: text + note, images }
}
