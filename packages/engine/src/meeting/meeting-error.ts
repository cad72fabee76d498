/*
 * Makes an error whose message is the bare code, so callers can match on it.
 */
import type { MeetingErrorCode } from '@pelmoria/contract'

export const meetingError = (code: MeetingErrorCode): Error => new Error(code)
