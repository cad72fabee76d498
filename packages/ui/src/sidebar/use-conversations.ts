/*
 * Ties one `ConversationStore` to a component's lifetime, connects it to the client and tells it
 * which conversation is on screen.
 */
import type { EngineClient } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import type { ConversationRoute } from '../routes/route'
import { ConversationStore } from './conversation-store'

/** The store of all projects' conversations, kept current. */
export const useConversations = (client: EngineClient, current: ConversationRoute | undefined) => {
  // The initializer function runs at mount only, so the store keeps its identity across renders
  // and clients.
  const [store] = useState(() => new ConversationStore())
  useEffect(() => store.connect(client), [store, client])
  // Taken apart so that the effect below depends on two strings, not on a route object that may be
  // new on each render.
  const { key, projectId } = current ?? {}
  useEffect(() => {
    store.setOnScreen(key !== undefined && projectId !== undefined ? { key, projectId } : undefined)
  }, [store, key, projectId])
  return store
}
