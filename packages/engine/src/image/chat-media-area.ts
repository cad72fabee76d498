/*
 * Answers `media.readChunk` by looking up the session, then handing `readChatMedia` its working
 * folder, the requested path and offset, and a callback that finds the session's answers
 * containing a given text.
 */
import type { ChatMediaMethods } from '@pelmoria/contract'
import type { Area } from '../area'
import type { Handlers } from '../core'
import type { SessionManager } from '../sessions'
import { readChatMedia } from './media/chat-media'

/** Serves the pictures and clips that answers in the chat link to. */
export const chatMediaArea = (sessions: Pick<SessionManager, 'existing'>) => {
  const methods: Handlers<ChatMediaMethods> = {
    'media.readChunk': ({ sessionKey, path, offset = 0 }) => {
      const session = sessions.existing(sessionKey)
      return readChatMedia(session.cwd, path, Number(offset), (text) => session.answersContaining(text))
    },
  }
  return { methods: [methods] } satisfies Area
}
