/**
 * "models": the speech model or its environment is missing. "unavailable": the speech program cannot run. "behind":
 * chunks were dropped because it was too slow.
 */
export type LiveState = 'off' | 'models' | 'unavailable' | 'live' | 'behind'

export interface LiveLine {
  start: number
  end: number
  text: string
}

/** A question that the person asked the AI during a meeting. */
export interface MeetingAsk {
  id: string
  question: string
  status: 'answering' | 'done' | 'failed'
  /** The answer, or the reason of a failure; null while waiting. */
  answer: string | null
  askedAt: number
  /** The transcript's length in seconds when the person asked. */
  upToSec: number
}

export interface MeetingLiveView {
  meetingId: string
  state: LiveState
  lines: LiveLine[]
  asks: MeetingAsk[]
}
