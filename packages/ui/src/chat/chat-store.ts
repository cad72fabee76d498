import { type EngineClient, NO_SUCH_CONVERSATION } from '@pelmoria/contract'
import {
  applyEvent,
  applyHistory,
  applyOlder,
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

  const subscribe = (changed: () => void) => {
    let live = true
    let waiting = false
    let asked = 0
    let applied = 0

    const set = (next: typeof state) => {
      state = next
      if (waiting) return
      waiting = true
      nextFrame(() => {
        waiting = false
        if (!live) return
        shown = state
        changed()
      })
    }

    const readAccounts = async () => {
      // Without an answer those that are known stay.
      const answer = await client.call('accounts.list', {}).catch(() => null)
      if (answer && live) set({ ...state, accounts: answer.accounts })
    }

    const reload = async () => {
      const number = ++asked
      readAccounts()
      const history = await loadHistory(client, target).catch((error: Error) => {
        // Deleted while this page had no line to the PC, and so missed the event.
        if (live && error.message === NO_SUCH_CONVERSATION) set(removedChat(state))
        return null
      })
      // After a failure the next event that calls for the history tries again.
      if (!history || !live || number < applied) return
      applied = number
      set(applyHistory(state, history))
    }

    let reading = false
    readOlder = async () => {
      if (reading) return
      const before = oldestIdOf(state)
      reading = true
      const history = await loadHistory(client, target, { before }).catch(() => null)
      reading = false
      // After a failure the reader's next way there tries again.
      if (history && live) set(applyOlder(state, before, history.messages))
    }

    const belongs = (sessionKey: string) =>
      state.key === null ? mayBe(target, sessionKey) : sessionKey === state.key

    const stop = client.onEvent((event) => {
      const sessionKey = sessionOf(event)
      if (sessionKey !== undefined && !belongs(sessionKey)) return
      const next = applyEvent(state, event)
      if (next !== state) set(next)
      if (callsForHistory(event)) reload()
    })
    reload()

    return () => {
      live = false
      stop()
    }
  }

  return { subscribe, snapshot: () => shown, readOlder: () => void readOlder() }
}
