import { type EngineClient, type EngineEvent, NO_SUCH_CONVERSATION } from '@pelmoria/contract'
import { followState } from '../client/follow-state'
import {
  applyEvent,
  applyHistory,
  applyOlder,
  type ChatState,
  emptyChat,
  needsHistory,
  oldestIdOf,
  removedChat,
  sessionOf,
} from './chat-state'
import { type ChatTarget, loadHistory, mayHaveKey } from './chat-target'

/**
 * Keeps the state of one conversation current while it has a subscriber. Events are applied at once but shown with the
 * next frame, so that a busy agent cannot make the page render more often than it can draw. `known` is shown until the
 * history is loaded.
 */
export const createChatStore = (
  client: EngineClient,
  target: ChatTarget,
  known = emptyChat(target),
  nextFrame: (show: () => void) => unknown = requestAnimationFrame,
) => {
  let state = known
  let shown = state
  let readOlder = async () => {}

  const belongs = ({ key }: ChatState, event: EngineEvent) => {
    const sessionKey = sessionOf(event)
    return sessionKey === undefined || (key === null ? mayHaveKey(target, sessionKey) : sessionKey === key)
  }

  const readHistory = async (known: ChatState): Promise<ChatState> => {
    try {
      return applyHistory(known, await loadHistory(client, target))
    } catch (error) {
      // The conversation was deleted while this page had no connection to the PC and missed the event.
      if ((error as Error).message === NO_SUCH_CONVERSATION) return removedChat(known)
      throw error
    }
  }

  const subscribe = (changed: () => void) => {
    let frameRequested = false
    const readAccounts = async () => {
      // On failure the known accounts stay.
      const answer = await client.call('accounts.list', {}).catch(() => null)
      if (answer) following.change((now) => ({ ...now, accounts: answer.accounts }))
    }
    const following = followState<ChatState>(
      client,
      {
        known: state,
        ask: (known) => {
          readAccounts()
          return readHistory(known)
        },
        apply: (now, event) => (belongs(now, event) ? applyEvent(now, event) : now),
        changes: (event) => belongs(state, event) && needsHistory(event),
      },
      (next) => {
        state = next
        if (frameRequested) return
        frameRequested = true
        nextFrame(() => {
          frameRequested = false
          shown = state
          changed()
        })
      },
    )

    let loadingOlder = false
    readOlder = async () => {
      if (loadingOlder) return
      const before = oldestIdOf(state)
      loadingOlder = true
      const history = await loadHistory(client, target, { before }).catch(() => null)
      loadingOlder = false
      // After a failure, scrolling to the beginning again retries.
      if (history) following.change((now) => applyOlder(now, before, history.messages))
    }
    return following.stop
  }

  return { subscribe, snapshot: () => shown, readOlder: () => void readOlder() }
}
