import type { TodoItem } from '@pelmoria/contract'
import { sameTodos } from '../../agents'
import type { SessionState } from '../state/session-state'

/**
 * Takes the list that the agent program keeps, or `otherwise` where it keeps none; null leaves the list as it is.
 * One reading follows the other, so that an older one never ends last.
 */
export const readTodos = (session: SessionState, otherwise: () => TodoItem[] | null): void => {
  const { providerSessionId, deps } = session
  session.todosRead = session.todosRead.then(async () => {
    const kept = providerSessionId === null ? null : await deps.readTodos?.(providerSessionId)
    if (session.closed || session.providerSessionId !== providerSessionId) return
    const next = kept ?? otherwise()
    if (next) setTodos(session, next)
  })
}

export const setTodos = (session: SessionState, next: TodoItem[]): void => {
  const { key, deps } = session
  const before = session.todoList ?? []
  session.todoList = next
  if (!sameTodos(before, next)) deps.emit({ type: 'session.todos', sessionKey: key, todos: [...next] })
}
