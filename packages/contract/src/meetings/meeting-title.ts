import type { MeetingRecord } from './meeting-record'

const MAX_TITLE = 200

const padToTwo = (n: number): string => String(n).padStart(2, '0')

/** Whole minutes, at least one. */
export const minutesOf = (seconds: number): number => Math.max(1, Math.round(seconds / 60))

/** Formats seconds of a recording as MM:SS. */
export const formatMeetingClock = (seconds: number): string => {
  const whole = Math.max(0, Math.floor(seconds))
  return `${padToTwo(Math.floor(whole / 60))}:${padToTwo(whole % 60)}`
}

/** Local start time and length: "2026-03-05 14:07 · 12분". */
export const meetingWhen = (meeting: Pick<MeetingRecord, 'startedAt' | 'durationSec'>): string => {
  const at = new Date(meeting.startedAt)
  const day = `${at.getFullYear()}-${padToTwo(at.getMonth() + 1)}-${padToTwo(at.getDate())}`
  return `${day} ${padToTwo(at.getHours())}:${padToTwo(at.getMinutes())} · ${minutesOf(meeting.durationSec)}분`
}

export const meetingTitle = (
  meeting: Pick<MeetingRecord, 'startedAt' | 'durationSec' | 'importedFileName'>,
): string =>
  ['회의록', meetingWhen(meeting), meeting.importedFileName].filter(Boolean).join(' · ').slice(0, MAX_TITLE)
