import type { EngineEvent } from '@pelmoria/contract'

export interface BusyTracker {
  isBusy(): boolean
  handle(event: EngineEvent): void
}

/** Follows the work that an update must not interrupt. */
export const createBusyTracker = (onChange: () => void): BusyTracker => {
  const turns = new Set<string>()
  return {
    isBusy: () => turns.size > 0,
    handle: (event) => {
      if (event.type === 'turn.started') turns.add(event.sessionKey)
      else if (event.type === 'turn.ended') turns.delete(event.sessionKey)
      else if (event.type === 'session.removed') turns.delete(event.key)
      else return
      onChange()
    },
  }
}
