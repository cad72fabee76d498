import type { EngineClient } from '@pelmoria/contract'
import { useEffect } from 'react'
import { discardAttachmentsOf } from './attachments'
import { drafts } from './drafts'

/** Forgets the unsent words and files of a conversation that is deleted, whether or not it is on screen. */
export const useDraftCleanup = (client: EngineClient) =>
  useEffect(
    () =>
      client.onEvent((event) => {
        if (event.type !== 'session.removed') return
        drafts.set(event.key, '')
        discardAttachmentsOf(event.key)
      }),
    [client],
  )
