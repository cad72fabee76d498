import type {
  AccountView,
  Approval,
  ChatMessage,
  ConversationHistory,
  EngineEvent,
  Phase,
  TodoItem,
} from '@pelmoria/contract'
import type { ChatTarget } from './chat-target'

/** What a page knows about one open conversation. */
export interface ChatState {
  /** The assistant's key is unknown until its first history arrives. */
  key: string | null
  /** In display order, including those that still wait for the agent (`meta.queued`). */
  messages: ChatMessage[]
  /** The id of the conversation's very first message; null until the reader has scrolled back to it. */
  firstId: string | null
  /** The history begins with messages of earlier conversations, which the agent no longer remembers. */
  putAside?: true
  phase: Phase
  /** The number of the person's messages that wait for a later turn. */
  held: number
  /** The number of background tasks when the history was read. */
  background: number
  accountId: string | null
  /** All logins. `accountId` is the one in use. */
  accounts: AccountView[]
  createdFiles: string[]
  approvals: Approval[]
  /** The latest activity line of the running turn. */
  activity: string | null
  todos: TodoItem[]
  loaded: boolean
  /** The conversation was deleted. Its known messages stay on screen. */
  removed?: true
}

export const emptyChat = (target: ChatTarget): ChatState => ({
  key: target.kind === 'session' ? target.key : null,
  messages: [],
  firstId: null,
  phase: 'idle',
  held: 0,
  background: 0,
  accountId: null,
  accounts: [],
  createdFiles: [],
  approvals: [],
  activity: null,
  todos: [],
  loaded: false,
})

/** The conversation that handles an event; undefined if every chat handles it. */
export const sessionOf = (event: EngineEvent): string | undefined => {
  if (event.type === 'approval.requested') return event.approval.sessionKey
  return 'sessionKey' in event ? event.sessionKey : undefined
}

const withoutId = <Item extends { id: string }>(items: Item[], id: string) =>
  items.filter((item) => item.id !== id)

export const removedChat = (state: ChatState): ChatState => ({
  ...state,
  phase: 'idle',
  held: 0,
  activity: null,
  approvals: [],
  removed: true,
})

/** The state after an event of this conversation. */
export const applyEvent = (state: ChatState, event: EngineEvent): ChatState => {
  switch (event.type) {
    case 'message':
      // The event of a queued message comes again when the agent reads it. The message then moves to the end.
      return { ...state, messages: [...withoutId(state.messages, event.message.id), event.message] }
    case 'message.removed':
      return { ...state, messages: withoutId(state.messages, event.id) }
    case 'phase':
      return {
        ...state,
        phase: event.phase,
        held: event.held,
        activity: event.phase === 'idle' ? null : state.activity,
      }
    case 'session.removed':
      // Deleted on another device. Its agent was stopped and sends no more events.
      if (event.key !== state.key) return state
      return removedChat(state)
    case 'turn.activity':
      return { ...state, activity: event.text || null }
    case 'session.todos':
      return { ...state, todos: event.todos }
    case 'approval.requested':
      return { ...state, approvals: [...withoutId(state.approvals, event.approval.id), event.approval] }
    case 'approval.decided':
      return { ...state, approvals: withoutId(state.approvals, event.approval.id) }
    case 'session.cleared':
      return { ...state, messages: [], createdFiles: [], todos: [], activity: null }
    default:
      return state
  }
}

/** After these events the history is loaded again, since they do not contain all that has changed. */
export const needsHistory = ({ type }: EngineEvent) =>
  type === 'turn.ended' ||
  type === 'session.cleared' ||
  type === 'account.switched' ||
  type === 'account.limited'

export const applyHistory = (state: ChatState, history: ConversationHistory): ChatState => ({
  ...state,
  ...history,
  messages: [
    ...olderThan(state.messages, history.messages),
    ...reuseUnchanged(state.messages, history.messages),
  ],
  loaded: true,
})

/** The known messages that are older than a loaded history, which contains only the newest ones. */
const olderThan = (known: ChatMessage[], fresh: ChatMessage[]) => {
  const ids = new Set(fresh.map(({ id }) => id))
  const overlapStart = known.findIndex(({ id }) => id === fresh[0]?.id)
  return known.slice(0, Math.max(0, overlapStart)).filter(({ id }) => !ids.has(id))
}

/** The id of the oldest known message; an empty string if there are none. */
export const oldestIdOf = ({ messages }: ChatState): string => messages[0]?.id ?? ''

/** Adds older messages at the start. If all are known, the oldest known message is the conversation's very first. */
export const applyOlder = (state: ChatState, oldestId: string, older: ChatMessage[]): ChatState => {
  if (oldestIdOf(state) !== oldestId) return state // the history was loaded again meanwhile
  const known = new Set(state.messages.map(({ id }) => id))
  const added = older.filter(({ id }) => !known.has(id))
  return added.length === 0
    ? { ...state, firstId: oldestId }
    : { ...state, messages: [...added, ...state.messages] }
}

/** Reuses the object of an unchanged message, so that its block is not rendered again. */
export const reuseUnchanged = (known: ChatMessage[], fresh: ChatMessage[]) => {
  const byId = new Map(known.map((message) => [message.id, message]))
  return fresh.map((message) => {
    const old = byId.get(message.id)
    return old && JSON.stringify(old) === JSON.stringify(message) ? old : message
  })
}
