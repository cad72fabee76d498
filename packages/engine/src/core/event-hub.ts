import type { EngineEvent } from '@pelmoria/contract'
import type { Emit } from './hooks'

export type EventListener = (event: EngineEvent) => void

/** Hands every event to everyone who listens, in the order in which they came. */
export class EventHub {
  private readonly listeners = new Set<EventListener>()
  private closed = false

  /** Whoever reports a change may rely on it: a failing listener stops neither them nor the others. */
  readonly emit: Emit = (event) => {
    if (this.closed) return
    for (const listener of this.listeners) {
      try {
        listener(event)
      } catch (error) {
        console.error(`[pelmoria] a listener failed on "${event.type}"`, error)
      }
    }
  }

  readonly onEvent = (listener: EventListener): (() => void) => {
    this.listeners.add(listener)
    return () => {
      this.listeners.delete(listener)
    }
  }

  /** From now on nothing is delivered, whatever still runs in the background. */
  close(): void {
    this.closed = true
  }
}
