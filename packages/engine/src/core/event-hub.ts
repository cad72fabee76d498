import type { EngineEvent } from '@pelmoria/contract'
import type { Emit } from './hooks'

export type EventListener = (event: EngineEvent) => void

/** Delivers every event to all listeners, in order. */
export class EventHub {
  private readonly listeners = new Set<EventListener>()
  private closed = false

  /** Never throws. A failing listener does not affect the caller or the other listeners. */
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

  /** Stops the delivery of events, even if background work still emits some. */
  close(): void {
    this.closed = true
  }
}
