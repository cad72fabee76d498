/** The part of a meeting's record that lives in "meeting.json" instead of the database. */
import { isRecord, type MeetingRecord, parseJson } from '@pelmoria/contract'
import { readIfPresent } from '../core'

type MeetingDetail = Omit<
  MeetingRecord,
  'status' | 'source' | 'startedAt' | 'durationSec' | 'minutesPath' | 'error'
>

export const emptyDetail = (id: string): MeetingDetail => ({
  id,
  captureGaps: 0,
  models: { segmentation: '', embedding: '', stt: '' },
  segments: [],
  runs: [],
  clusters: [],
  log: { diarMs: 0, sttMs: 0, threads: 0 },
})

/** Whether the record's file was missing or broken, so that the transcript is lost. Such a record names no models. */
export const hasLostDetail = ({ models }: MeetingRecord): boolean =>
  !models.segmentation && !models.embedding && !models.stt

/** Throws when the file cannot be read. It may still be intact. */
export const readDetail = (file: string, id: string): MeetingDetail | 'missing' | 'broken' => {
  const bytes = readIfPresent(file)
  if (!bytes) return 'missing'
  const detail = parseJson(bytes.toString())
  return isDetail(detail, id) ? { ...emptyDetail(id), ...detail } : 'broken'
}

const isDetail = (value: unknown, id: string): value is Partial<MeetingDetail> =>
  isRecord(value) &&
  value.id === id &&
  [value.segments, value.runs, value.clusters, value.notes ?? []].every(
    (list) => Array.isArray(list) && list.every(isRecord),
  )
