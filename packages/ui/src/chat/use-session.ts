import type { EngineClient } from '@pelmoria/contract'
import { useState, useSyncExternalStore } from 'react'
import type { ChatState } from './chat-state'
import { createChatStore } from './chat-store'
import { type ChatTarget, identityOf } from './chat-target'

/**
 * The state of an open conversation, and a function that loads older messages. Another conversation or client starts
 * with a new state. The copy of a client that comes with a restored connection keeps it.
 */
export const useSession = (client: EngineClient, target: ChatTarget): [ChatState, readOlder: () => void] => {
  const identity = identityOf(target)
  const [open, setOpen] = useState(() => ({ client, identity, store: createChatStore(client, target) }))
  if (open.client !== client || open.identity !== identity) {
    const same = open.client.call === client.call && open.identity === identity
    const known = same ? open.store.snapshot() : undefined
    setOpen({ client, identity, store: createChatStore(client, target, known) })
  }
  return [useSyncExternalStore(open.store.subscribe, open.store.snapshot), open.store.readOlder]
}
