import type { EngineClient } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useRef } from 'react'
import { endKeptPages } from '../../foreign-frame'
import { useSubscription } from '../../kit'
import { pickStore } from '../../picked'
import { cardPlaceOf, draftKeyOf, keptWork, uiCardsOf } from '../../unsaved'
import { discardAttachmentsOf } from './attachments'
import { drafts } from './drafts'

/**
 * Deletes the draft, the attachments, the picked elements, the cards and the unsaved work of a removed conversation.
 * While it is on screen they stay, for the person to copy. Also deletes what was begun on an answered card or in a
 * deleted meeting.
 */
export const useDraftCleanup = (client: EngineClient, onScreen: readonly string[]) => {
  const removed = useRef(new Set<string>())
  const forgetRemoved = useEffectEvent((shown = onScreen) => {
    for (const key of removed.current) {
      if (shown.includes(key)) continue
      removed.current.delete(key)
      const draftKey = draftKeyOf(client, key)
      drafts.set(draftKey, '')
      discardAttachmentsOf(draftKey)
      keptWork.forget(draftKey)
      keptWork.forget(uiCardsOf(draftKey))
      endKeptPages(`${uiCardsOf(draftKey)}:`)
      pickStore.take(key)
    }
  })
  useEffect(() => forgetRemoved())
  useEffect(() => () => forgetRemoved([]), [])
  useSubscription(client.onEvent, (event) => {
    if (event.type === 'approval.decided') {
      keptWork.put(cardPlaceOf(event.approval.id), undefined)
      keptWork.forget(`0:${event.approval.id}`) // the edited reply of a mail card
    }
    if (event.type === 'meeting.removed') keptWork.forget(draftKeyOf(client, event.id))
    if (event.type !== 'session.removed') return
    removed.current.add(event.key)
    forgetRemoved()
  })
}
