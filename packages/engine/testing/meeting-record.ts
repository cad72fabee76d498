import type { MeetingRecord } from '@pelmoria/contract'

/** A finished meeting of 2026-03-05 14:07 local time without any speech. */
export const meetingRecord = (given: Partial<MeetingRecord> = {}): MeetingRecord => ({
  id: 'm1',
  source: 'mic',
  status: 'done',
  startedAt: new Date(2026, 2, 5, 14, 7).getTime(),
  durationSec: 90,
  captureGaps: 0,
  models: { segmentation: 's', embedding: 'e', stt: 't' },
  segments: [],
  runs: [],
  clusters: [],
  minutesPath: null,
  log: { diarMs: 0, sttMs: 0, threads: 0 },
  ...given,
})
