import type { EngineClient } from '@pelmoria/contract'
import { useEffect } from 'react'
import { pickStore } from '../../picked'
import { keptWork } from '../../unsaved/kept-work'
import { forgetBegun } from '../approvals/use-begun'
import { discardAttachmentsOf } from './attachments'
import { draftKeyOf } from './draft-key'
import { drafts } from './drafts'

/**
 * Forgets the unsent words, files and picks, and the unsaved work, of a conversation that is deleted, whether or not it is
 * on screen, and what was begun on a card that is answered or in a meeting that is deleted.
 */
export const useDraftCleanup = (client: EngineClient) =>
  useEffect(
    () =>
      client.onEvent((event) => {
        if (event.type === 'approval.decided') {
          forgetBegun(event.approval.id)
          keptWork.forget(`0:${event.approval.id}`)
        }
        if (event.type === 'meeting.removed') keptWork.forget(draftKeyOf(client, event.id))
        if (event.type !== 'session.removed') return
        const draftKey = draftKeyOf(client, event.key)
        drafts.set(draftKey, '')
        discardAttachmentsOf(draftKey)
        keptWork.forget(draftKey)
        pickStore.take(event.key)
      }),
    [client],
  )
