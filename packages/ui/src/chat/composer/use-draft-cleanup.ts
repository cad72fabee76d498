import type { EngineClient } from '@pelmoria/contract'
import { useEffect } from 'react'
import { pickStore } from '../../picked'
import { keptWork } from '../../unsaved/kept-work'
import { discardAttachmentsOf } from './attachments'
import { draftKeyOf } from './draft-key'
import { drafts } from './drafts'

/** Forgets the unsent words, files and picks, and the unsaved work, of a conversation that is deleted, whether or not it is on screen. */
export const useDraftCleanup = (client: EngineClient) =>
  useEffect(
    () =>
      client.onEvent((event) => {
        if (event.type !== 'session.removed') return
        const draftKey = draftKeyOf(client, event.key)
        drafts.set(draftKey, '')
        discardAttachmentsOf(draftKey)
        keptWork.forget(draftKey)
        pickStore.take(event.key)
      }),
    [client],
  )
