import type { EngineEvent } from '@pelmoria/contract'

interface BusyTracker {
  isBusy(): boolean
  handle(event: EngineEvent): void
}

/** Follows the work that an update must not interrupt. */
export const createBusyTracker = (onChange: () => void): BusyTracker => {
  const turns = new Set<string>()
  const recordings = new Set<string>()
  return {
    isBusy: () => turns.size > 0 || recordings.size > 0,
    handle: (event) => {
      if (event.type === 'turn.started') turns.add(event.sessionKey)
      else if (event.type === 'turn.ended') turns.delete(event.sessionKey)
      else if (event.type === 'session.removed') turns.delete(event.key)
      else if (event.type === 'meeting.removed') recordings.delete(event.id)
      else if (event.type !== 'meeting.changed') return
      else if (event.meeting.status === 'recording') recordings.add(event.meeting.id)
      else recordings.delete(event.meeting.id)
      onChange()
    },
  }
}
