import { ROOM_SERVER_DOWN } from '@pelmoria/contract'

/** The status of an answer that asks for a new sign-in. */
const SIGNED_OUT = 401
/** The status of an answer that asks for patience. */
const TOO_MANY = 429

const statusOf = (error: unknown) => (error as { status?: number }).status

/** Whether the server itself said no. Otherwise it may have done what it was asked, and only its answer was lost. */
export const isRefusal = (error: unknown): boolean => (statusOf(error) ?? 500) < 500

/** Whether the server would say no again. Neither patience nor a new sign-in helps. */
export const refusesForGood = (error: unknown): boolean =>
  isRefusal(error) && statusOf(error) !== SIGNED_OUT && statusOf(error) !== TOO_MANY

/** A refusal has its own code or words. Anything else is a line that fails, or a cloud that is too busy. */
export const inWords = (error: unknown): never => {
  const tells = isRefusal(error) && statusOf(error) !== TOO_MANY
  throw tells ? error : new Error(ROOM_SERVER_DOWN, { cause: error })
}
