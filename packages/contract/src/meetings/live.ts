/**
 * "models": the speech model or its environment is missing. "unavailable": the speech program cannot run.
 * "behind": pieces were dropped because it could not keep up.
 */
export type LiveState = 'off' | 'models' | 'unavailable' | 'live' | 'behind'

export interface LiveLine {
  start: number
  end: number
  text: string
}

/** A question to the copilot. */
export interface MeetingAsk {
  id: string
  question: string
  status: 'answering' | 'done' | 'failed'
  /** The answer, or why there is none; null while answering. */
  answer: string | null
  askedAt: number
  /** How far the transcript went when it was asked. */
  upToSec: number
}

export interface MeetingLiveView {
  meetingId: string
  state: LiveState
  lines: LiveLine[]
  asks: MeetingAsk[]
}
