import type { EngineClient, EngineEvent } from '@pelmoria/contract'
import { vi } from 'vitest'

/** A client whose calls wait until the test answers them, in any order. */
export const heldClient = () => {
  const listeners = new Set<(event: EngineEvent) => void>()
  const calls: { method: string; answer: (result: unknown) => void }[] = []
  const client = {
    call: (method: string) =>
      new Promise<unknown>((resolve, reject) => {
        calls.push({
          method,
          answer: (result) => (result instanceof Error ? reject(result) : resolve(result)),
        })
      }),
    onEvent: (listener: (event: EngineEvent) => void) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  } as unknown as EngineClient
  /** Lets everything run that promises have queued. */
  const flushPromises = () => new Promise((resolve) => setTimeout(resolve))
  return {
    client,
    calls,
    flushPromises,
    tell: (event: EngineEvent) => {
      for (const listener of listeners) listener(event)
    },
    /** Answers the call of that number; an error fails it. */
    answer: async (index: number, result: unknown) => {
      const call = await vi.waitUntil(() => calls[index])
      call.answer(result)
      await flushPromises()
    },
  }
}
