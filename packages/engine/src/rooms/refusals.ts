import { ROOM_SERVER_DOWN } from '@pelmoria/contract'

/** The HTTP status that asks for a new sign-in. */
const SIGNED_OUT = 401
/** The HTTP status for too many requests. */
const TOO_MANY = 429

const statusOf = (error: unknown) => (error as { status?: number }).status

/**
 * Whether the server refused the request. For any other error it may have carried it out, and only the answer was lost.
 */
export const isRefusal = (error: unknown): boolean => (statusOf(error) ?? 500) < 500

/** Whether the server would refuse a retry too, also later or after a new sign-in. */
export const refusesForGood = (error: unknown): boolean =>
  isRefusal(error) && statusOf(error) !== SIGNED_OUT && statusOf(error) !== TOO_MANY

/**
 * Rethrows a refusal with the server's own code or text. Any other error, and the refusal of too many requests, becomes
 * a message about the connection.
 */
export const rethrowReadable = (error: unknown): never => {
  const hasReadableText = isRefusal(error) && statusOf(error) !== TOO_MANY
  throw hasReadableText ? error : new Error(ROOM_SERVER_DOWN, { cause: error })
}
