/*
 * Stands in for an engine: calls are recorded and answered, and events reach the listeners when a
 * test emits them.
 */
import type { Fields } from '@pelmoria/contract'

type Event = { type: string } & Fields

/** An engine whose methods return their params, except those in `answers`. */
export const scriptedEngine = (answers: Record<string, (params: Fields) => unknown> = {}) => {
  const calls: string[] = []
  const listeners = new Set<(event: Event) => void>()
  return {
    answers,
    calls,
    listeners,
    async call(method: string, params: Fields) {
      // Recorded before the answer runs, so a call whose answer throws is listed too.
      calls.push(method)
      return answers[method] ? answers[method](params) : params
    },
    onEvent(listener: (event: Event) => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    emit(event: Event) {
      for (const listener of listeners) listener(event)
    },
  }
}
