import type { EngineClient } from '@pelmoria/contract'
import { useEffect } from 'react'
import { pickStore } from '../../picked'
import { discardAttachmentsOf } from './attachments'
import { drafts } from './drafts'

/** Forgets the unsent words, files and picks of a conversation that is deleted, whether or not it is on screen. */
export const useDraftCleanup = (client: EngineClient) =>
  useEffect(
    () =>
      client.onEvent((event) => {
        if (event.type !== 'session.removed') return
        drafts.set(event.key, '')
        discardAttachmentsOf(event.key)
        pickStore.take(event.key)
      }),
    [client],
  )
