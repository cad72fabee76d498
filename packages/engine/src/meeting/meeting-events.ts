/*
 * Turns changed records into views for the pages and writes a log entry when a status differs from
 * the last one seen. The last statuses are kept per meeting id and start from what the store has
 * loaded, so the store must be loaded first.
 */
import type { MeetingRecord, MeetingStatus, MeetingView } from '@pelmoria/contract'
import type { Emit } from '../core'
import type { MeetingStore } from './meeting-store'
import { meetingView } from './meeting-view'

interface MeetingEventDeps {
  store: MeetingStore
  emit: Emit
  log(kind: string, detail: object): void
  /** The length of the running recording. */
  recordedSec(id: string): number | undefined
  endLive(id: string): void
}

export type MeetingEvents = ReturnType<typeof createMeetingEvents>

/** Sends each change of a meeting to the pages, and each change of its status to the event log. */
export const createMeetingEvents = ({ store, emit, log, recordedSec, endLive }: MeetingEventDeps) => {
  const lastStatus = new Map(store.list().map(({ id, status }) => [id, status]))
  const view = (record: MeetingRecord): MeetingView => {
    // While a meeting records, the recorder's running length wins over the stored one; a length of
    // 0 counts too.
    const durationSec = recordedSec(record.id) ?? record.durationSec
    return meetingView({ ...record, durationSec }, store.hasAudio(record.id))
  }

  const emitChanged = (record: MeetingRecord): MeetingView => {
    const { id, status, durationSec, error } = record
    // Called on each change outside a recording, so `endLive` may be called several times for one
    // meeting.
    if (status !== 'recording') endLive(id)
    const before = lastStatus.get(id)
    if (status !== before) log(logKind(before, status), { id, durationSec: Math.round(durationSec), error })
    lastStatus.set(id, status)
    const meeting = view(record)
    emit({ type: 'meeting.changed', meeting })
    return meeting
  }

  return {
    view,
    emitChanged,
    recovered(record: MeetingRecord): void {
      // Set first, so that `emitChanged` sees no change of status and does not log
      // 'meeting.stopped' or 'meeting.reverted' as well.
      lastStatus.set(record.id, record.status)
      log('meeting.recovered', { id: record.id, durationSec: Math.round(record.durationSec) })
      emitChanged(record)
    },
    removed(id: string): void {
      lastStatus.delete(id)
      emit({ type: 'meeting.removed', id })
    },
  }
}

const logKind = (before: MeetingStatus | undefined, status: MeetingStatus): string => {
  if (status === 'recording') return 'meeting.started'
  // A meeting that goes from "processing" back to "recorded" was reverted.
  if (status === 'recorded') return before === 'recording' ? 'meeting.stopped' : 'meeting.reverted'
  return `meeting.${status}`
}
