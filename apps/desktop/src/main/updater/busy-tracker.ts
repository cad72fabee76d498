import type { EngineEvent } from '@pelmoria/contract'

interface BusyTracker {
  isBusy(): boolean
  handle(event: EngineEvent): void
}

/** Follows the work that an update must not interrupt. */
export const createBusyTracker = (onChange: () => void): BusyTracker => {
  const turns = new Set<string>()
  /** Those that are recorded or made into minutes. */
  const meetings = new Set<string>()
  return {
    isBusy: () => turns.size > 0 || meetings.size > 0,
    handle: (event) => {
      if (event.type === 'turn.started') turns.add(event.sessionKey)
      else if (event.type === 'turn.ended') turns.delete(event.sessionKey)
      else if (event.type === 'session.removed') turns.delete(event.key)
      else if (event.type === 'meeting.removed') meetings.delete(event.id)
      else if (event.type !== 'meeting.changed') return
      else {
        const { id, status } = event.meeting
        if (status === 'recording' || status === 'processing') meetings.add(id)
        else meetings.delete(id)
        // Its page has the minutes made next. The gate looks again within a minute.
        if (status === 'recorded') return
      }
      onChange()
    },
  }
}
