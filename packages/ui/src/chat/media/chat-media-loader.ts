import type { EngineClient } from '@pelmoria/contract'
import { createContext } from 'react'
import { readMedia } from '../../attachments'

/** Reads a picture or video by the path that an answer names. */
export type MediaLoader = (path: string) => Promise<Blob>

export const chatMediaLoader =
  ({ call }: Pick<EngineClient, 'call'>, sessionKey: string): MediaLoader =>
  (path) =>
    readMedia((offset) => call('media.readChunk', { sessionKey, path, offset }))

/** With this context, Markdown shows pictures and videos that are on the PC. */
export const ChatMediaContext = createContext<MediaLoader | null>(null)
