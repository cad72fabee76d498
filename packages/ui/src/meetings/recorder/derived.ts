import type { EngineClient, MeetingProgress, MeetingView } from '@pelmoria/contract'
import { modelsNotReady } from '../error-texts'
import { isOwner } from './owners'
import type { RecorderState } from './store'

export type BarState =
  | { kind: 'recording'; meetingId: string | null; seconds: number; level: number }
  | { kind: 'lost'; seconds: number; error: string | null }
  /** The recording is being stopped; with an `error`, the stop failed and can be retried. */
  | { kind: 'asking'; error: string | null; closing: boolean }
  | { kind: 'importing'; name: string; fraction: number }
  | { kind: 'processing'; meeting: MeetingView; progress?: MeetingProgress; capped: boolean }
  | { kind: 'failed'; meeting: MeetingView; reason: string }
  | { kind: 'done'; meeting: MeetingView }
  | { kind: 'leftover'; meeting: MeetingView; note: string | null }

export const isCapturing = ({ phase }: RecorderState): boolean => phase === 'recording' || phase === 'lost'

/**
 * The error code if no minutes could be made, perhaps empty; otherwise null. Without speech models a meeting stays
 * "recorded".
 */
const processFailure = (state: RecorderState, { id, status, error }: MeetingView): string | null => {
  if (status === 'failed') return error ?? ''
  if (status !== 'recorded' || id in state.leftover) return null
  return state.processErrors[id] ?? (error && modelsNotReady(error) ? error : null)
}

/** What the recording bar shows on the screen of the client's PC. */
export const deriveRecordingBar = (state: RecorderState, client: EngineClient): BarState | null => {
  const { phase, meetingId, capturedSec: seconds, level, captureError: error } = state
  if (phase === 'recording') return { kind: 'recording', meetingId, seconds, level }
  if (phase === 'lost') return { kind: 'lost', seconds, error }
  if (phase === 'asking' || phase === 'closing')
    return { kind: 'asking', error, closing: phase === 'closing' }
  if (phase === 'importing')
    return { kind: 'importing', name: state.importName ?? '', fraction: state.importFraction }
  return barOfRecords(state, client)
}

const barOfRecords = (state: RecorderState, client: EngineClient): BarState | null => {
  const { leftover, progress, finished, capped } = state
  // The latest meeting comes first: it is the one that the person has just recorded.
  const records = Object.values(state.records).sort((a, b) => b.startedAt - a.startedAt)
  const awaitsProcessing = (one: MeetingView) =>
    one.status === 'recorded' && one.hasAudio && !(one.id in leftover) && processFailure(state, one) === null

  const working = records.find((one) => one.status === 'processing' || awaitsProcessing(one))
  if (working) return { kind: 'processing', meeting: working, progress: progress[working.id], capped }
  for (const meeting of records) {
    const { id, status } = meeting
    const reason = processFailure(state, meeting)
    if (reason !== null) return { kind: 'failed', meeting, reason }
    if (id in leftover) return { kind: 'leftover', meeting, note: leftover[id] ?? null }
    // A finished meeting can only be opened on the screen of its own PC.
    if (status === 'done' && finished.includes(id) && isOwner(id, client)) return { kind: 'done', meeting }
  }
  return null
}

/** Why no recording or import can begin through this client: this page's recorder or the client's PC is busy. */
export const meetingBusyReason = (state: RecorderState, client: EngineClient) => {
  if (state.phase !== 'idle') return state.phase === 'importing' ? 'processing' : 'recording'
  const own = Object.values(state.records).filter(({ id }) => isOwner(id, client))
  return (
    (['recording', 'processing'] as const).find((busy) => own.some(({ status }) => status === busy)) ?? null
  )
}
