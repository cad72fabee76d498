/*
 * Builds the texts that name a meeting: its day, its start time with the length, and a title that
 * joins these with an imported file's name. Dates follow the time zone of the machine that runs
 * the code.
 */
import { twoDigits } from '../common'
import type { MeetingRecord } from './meeting-record'

const MAX_TITLE = 200

/** Whole minutes, at least one. */
export const minutesOf = (seconds: number): number => Math.max(1, Math.round(seconds / 60))

/** Formats seconds of a recording as MM:SS. */
export const formatMeetingClock = (seconds: number): string => {
  // Drops fractions and lifts negatives to 0. Minutes never roll over into hours: 7200 s counts as
  // 120 minutes and 0 seconds.
  const whole = Math.max(0, Math.floor(seconds))
  return `${twoDigits(Math.floor(whole / 60))}:${twoDigits(whole % 60)}`
}

/** Local date of the start: "2026-03-05". */
export const meetingDay = ({ startedAt }: Pick<MeetingRecord, 'startedAt'>): string => {
  const at = new Date(startedAt)
  return `${at.getFullYear()}-${twoDigits(at.getMonth() + 1)}-${twoDigits(at.getDate())}`
}

/** Local start time and length: "2026-03-05 14:07 · 12분". */
export const meetingWhen = (meeting: Pick<MeetingRecord, 'startedAt' | 'durationSec'>): string => {
  const at = new Date(meeting.startedAt)
  return `${meetingDay(meeting)} ${twoDigits(at.getHours())}:${twoDigits(at.getMinutes())} · ${minutesOf(meeting.durationSec)}분`
}

/**
 * A missing or empty file name is filtered out, so no separator trails. The cut takes from the
 * end, so a long file name loses its tail first.
 */
export const meetingTitle = (
  meeting: Pick<MeetingRecord, 'startedAt' | 'durationSec' | 'importedFileName'>,
): string =>
  ['회의록', meetingWhen(meeting), meeting.importedFileName].filter(Boolean).join(' · ').slice(0, MAX_TITLE)
