import { type EngineClient, type EngineEvent, NO_SUCH_CONVERSATION } from '@pelmoria/contract'
import { followState } from '../client/follow-state'
import {
  applyEvent,
  applyHistory,
  applyOlder,
  type ChatState,
  callsForHistory,
  emptyChat,
  oldestIdOf,
  removedChat,
  sessionOf,
} from './chat-state'
import { type ChatTarget, loadHistory, mayBe } from './chat-target'

/**
 * Keeps the state of one conversation current while somebody listens. Events are taken in at once
 * and shown with the next frame, so that a busy agent cannot make the page draw more often than it can show.
 * `known` is shown until the history has been read.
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
    return sessionKey === undefined || (key === null ? mayBe(target, sessionKey) : sessionKey === key)
  }

  const readHistory = async (known: ChatState): Promise<ChatState> => {
    try {
      return applyHistory(known, await loadHistory(client, target))
    } catch (error) {
      // Deleted while this page had no line to the PC, and so missed the event.
      if ((error as Error).message === NO_SUCH_CONVERSATION) return removedChat(known)
      throw error
    }
  }

  const subscribe = (changed: () => void) => {
    let waiting = false
    const readAccounts = async () => {
      // Without an answer those that are known stay.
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
        changes: (event) => belongs(state, event) && callsForHistory(event),
      },
      (next) => {
        state = next
        if (waiting) return
        waiting = true
        nextFrame(() => {
          waiting = false
          shown = state
          changed()
        })
      },
    )

    let reading = false
    readOlder = async () => {
      if (reading) return
      const before = oldestIdOf(state)
      reading = true
      const history = await loadHistory(client, target, { before }).catch(() => null)
      reading = false
      // After a failure the reader's next way there tries again.
      if (history) following.change((now) => applyOlder(now, before, history.messages))
    }
    return following.stop
  }

  return { subscribe, snapshot: () => shown, readOlder: () => void readOlder() }
}
