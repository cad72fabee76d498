import type { OneShotEnd, OneShotFailure } from '../agents'
import { cut } from '../core'

type JobFailure = OneShotFailure & {
  /** The login has reached its usage limit. */
  limited?: { resetsAt: number | null }
  /** The login is not valid any more. */
  signedOut?: true
}
export type JobAnswer<Found extends object> = ({ ok: true } & Found) | JobFailure

/** The number of characters of an error that the event log keeps. */
export const ERROR_MAX = 300

/** What the agent answered, or why it did not. */
export const answerOf = (end: OneShotEnd): JobAnswer<{ text: string }> => {
  const { failed, limited, signedOut, result, said, subtype } = end
  if (limited) return { ok: false, error: 'rate_limit', limited }
  const text = result || said.join('').trim()
  if (text && !failed) return { ok: true, text }
  // Prefer the text: the program reports some failures with the subtype "success".
  return { ok: false, error: cut(text || subtype, ERROR_MAX), ...(signedOut && { signedOut }) }
}
