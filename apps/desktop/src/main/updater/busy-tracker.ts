import type { EngineEvent } from '@pelmoria/contract'

interface BusyTracker {
  isBusy(): boolean
  handle(event: EngineEvent): void
}

/** Tracks work that an update must not interrupt. */
export const createBusyTracker = (onChange: () => void): BusyTracker => {
  const turns = new Set<string>()
  /** Meetings that are being recorded or processed. */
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
        // Do not call `onChange` yet: the meeting's page starts to process the recording next. The update gate checks
        // again within a minute.
        if (status === 'recorded') return
      }
      onChange()
    },
  }
}
