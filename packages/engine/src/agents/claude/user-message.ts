/*
 * Turns the person's words and pictures into one user message, with a random id unless the caller
 * gives its own.
 */
import { randomUUID, type UUID } from 'node:crypto'
import type { ImageInput } from '../agent'
import type { UserMessage } from './kit'

type Content = UserMessage['message']['content']
type MediaType = 'image/png' | 'image/jpeg' | 'image/gif' | 'image/webp'

/** A message of the person in the agent program's format. */
export const userMessage = (text: string, images: readonly ImageInput[] = [], id: string = randomUUID()) => {
  const blocks: Content = images.map(({ mediaType, data }) => ({
    type: 'image',
    source: { type: 'base64', media_type: mediaType as MediaType, data },
  }))
  if (text) blocks.push({ type: 'text', text })
  // Without pictures the content is the plain string, even an empty one, and the list of blocks is
  // ignored.
  return {
    type: 'user',
    message: { role: 'user', content: images.length ? blocks : text },
    parent_tool_use_id: null,
    uuid: id as UUID,
  } satisfies UserMessage
}
