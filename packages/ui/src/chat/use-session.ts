import type { EngineClient } from '@pelmoria/contract'
import { useMemo, useSyncExternalStore } from 'react'
import type { ChatState } from './chat-state'
import { createChatStore } from './chat-store'
import { type ChatTarget, identityOf } from './chat-target'

/** The state of an open conversation. It starts anew when the client or the conversation changes. */
export const useSession = (client: EngineClient, target: ChatTarget): ChatState => {
  // biome-ignore lint/correctness/useExhaustiveDependencies: callers write a new target record at every render
  const store = useMemo(() => createChatStore(client, target), [client, identityOf(target)])
  return useSyncExternalStore(store.subscribe, store.snapshot)
}
