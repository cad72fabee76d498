import type { MeetingProgress, MeetingView } from '@pelmoria/contract'
import { useSyncExternalStore } from 'react'
import { Listeners } from '../../kit'
import { CANCELLED_TEXT, stoppedEarlyText } from '../error-texts'

type ById<Value> = Readonly<Record<string, Value>>

export interface RecorderState {
  phase: 'idle' | 'starting' | 'recording' | 'lost' | 'asking' | 'closing' | 'importing'
  /** The meeting that this page records. */
  meetingId: string | null
  capturedSec: number
  level: number
  importName: string | null
  importFraction: number
  /** Why the last start, reconnect, stop or import failed. */
  captureError: string | null
  /** The last recording ended at the two-hour cap. */
  capped: boolean
  tabAudio: 'on' | 'missing' | 'lost' | null
  records: ById<MeetingView>
  progress: ById<MeetingProgress>
  /**
   * Recordings for which the person has yet to choose between making minutes and deleting. The value is a text that
   * tells the person what happened, or null.
   */
  leftover: ById<string | null>
  processErrors: ById<string>
  /** Meetings that were finished while this page watched, until dismissed. */
  finished: readonly string[]
}

export const START_STATE: RecorderState = {
  phase: 'idle',
  meetingId: null,
  capturedSec: 0,
  level: 0,
  importName: null,
  importFraction: 0,
  captureError: null,
  capped: false,
  tabAudio: null,
  records: {},
  progress: {},
  leftover: {},
  processErrors: {},
  finished: [],
}

let state = START_STATE
const listeners = new Listeners()

const patch = (fields: Partial<RecorderState>) => {
  state = { ...state, ...fields }
  listeners.notify()
}

const without = <Value>(map: ById<Value>, id: string) => {
  const { [id]: _, ...rest } = map
  return rest
}

/** The recordings that wait for the person's choice, after this update of a meeting. */
const leftoverAfter = ({ id, status, error }: MeetingView): RecorderState['leftover'] => {
  const { leftover } = state
  const previousStatus = state.records[id]?.status
  if (status === 'processing' || status === 'done') return without(leftover, id)
  if (status !== 'recorded') return leftover
  // The engine ended this recording itself, so no page will ask for its minutes.
  if (previousStatus === 'recording' && error) return { ...leftover, [id]: stoppedEarlyText(error) }
  if (previousStatus !== 'processing' || id in leftover) return leftover
  if (!error) return { ...leftover, [id]: null }
  return error === 'meeting_process_cancelled' ? { ...leftover, [id]: CANCELLED_TEXT } : leftover
}

/** There is one recorder for the whole page, also when the page shows the screens of several PCs. */
export const recorderStore = {
  state: () => state,
  patch,
  upsertRecord(record: MeetingView) {
    const { id, status } = record
    const { records, progress, processErrors, finished } = state
    const justDone = status === 'done' && records[id]?.status === 'processing' && !finished.includes(id)
    patch({
      records: { ...records, [id]: record },
      leftover: leftoverAfter(record),
      progress: status === 'processing' ? progress : without(progress, id),
      processErrors: status === 'recorded' ? processErrors : without(processErrors, id),
      finished: justDone ? [...finished, id] : finished,
    })
  },
  setProgress: (progress: MeetingProgress) =>
    patch({ progress: { ...state.progress, [progress.meetingId]: progress } }),
  setLeftover: (id: string, note: string | null = null) =>
    patch({ leftover: { ...state.leftover, [id]: note } }),
  clearLeftover: (id: string) => patch({ leftover: without(state.leftover, id) }),
  setProcessError: (id: string, code: string | null) =>
    patch({
      processErrors:
        code === null ? without(state.processErrors, id) : { ...state.processErrors, [id]: code },
    }),
  dismiss: (id: string) => patch({ finished: state.finished.filter((other) => other !== id) }),
  forget: (id: string) =>
    patch({
      records: without(state.records, id),
      progress: without(state.progress, id),
      leftover: without(state.leftover, id),
      processErrors: without(state.processErrors, id),
      finished: state.finished.filter((other) => other !== id),
    }),
}

/** `select` returns a plain value or a part of the state. A new object each time would render forever. */
export const useMeetingRecorderStore = <Part>(select: (state: RecorderState) => Part): Part => {
  const read = () => select(state)
  return useSyncExternalStore(listeners.subscribe, read, read)
}
