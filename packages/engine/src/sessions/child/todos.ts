import type { TodoItem } from '@pelmoria/contract'
import { sameTodos } from '../../agents'
import type { SessionState } from '../state/session-state'

/**
 * Reads the to-do list that the agent program stores. If it stores none, `fallback` gives the list, and null keeps the
 * old one. Reads run one after another, so that an older result never replaces a newer one.
 */
export const readTodos = (session: SessionState, fallback: () => TodoItem[] | null): void => {
  const { providerSessionId, deps } = session
  session.todosRead = session.todosRead.then(async () => {
    const stored = providerSessionId === null ? null : await deps.readTodos?.(providerSessionId)
    if (session.closed || session.providerSessionId !== providerSessionId) return
    const next = stored ?? fallback()
    if (next) setTodos(session, next)
  })
}

export const setTodos = (session: SessionState, next: TodoItem[]): void => {
  const { key, deps } = session
  const before = session.todoList ?? []
  session.todoList = next
  if (!sameTodos(before, next)) deps.emit({ type: 'session.todos', sessionKey: key, todos: [...next] })
}
