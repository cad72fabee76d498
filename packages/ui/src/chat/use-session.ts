import type { EngineClient } from '@pelmoria/contract'
import { useState, useSyncExternalStore } from 'react'
import type { ChatState } from './chat-state'
import { createChatStore } from './chat-store'
import { type ChatTarget, identityOf } from './chat-target'

/**
 * The state of an open conversation, and a function that loads older messages. After a reconnect the client is a copy
 * with the same `call`, and the state is kept. Any other client or conversation starts with a new state.
 */
export const useSession = (client: EngineClient, target: ChatTarget): [ChatState, readOlder: () => void] => {
  const identity = identityOf(target)
  const [open, setOpen] = useState(() => ({ client, identity, store: createChatStore(client, target) }))
  if (open.client !== client || open.identity !== identity) {
    const isReconnect = open.client.call === client.call && open.identity === identity
    const known = isReconnect ? open.store.snapshot() : undefined
    setOpen({ client, identity, store: createChatStore(client, target, known) })
  }
  return [useSyncExternalStore(open.store.subscribe, open.store.snapshot), open.store.readOlder]
}
