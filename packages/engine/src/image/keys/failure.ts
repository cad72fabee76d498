/*
 * Turns a provider's error response into a `Refusal` with a readable reason, the provider's own
 * words and the status, with the key hidden.
 */
import { fields, parseJson, text } from '@pelmoria/contract'
import { Refusal } from '../flow/refusal'
import { scrub } from './scrub'
import { FAILURE_COPY } from './texts'

/** The error for a provider's response with an error status. */
export const failure = async (
  provider: string,
  answer: Pick<Response, 'status' | 'text'>,
  key: string,
): Promise<Refusal> => {
  const body = await answer.text().catch(() => '')
  // A body without a JSON error message is shown as it is; an unreadable one leaves just the
  // reason.
  const detail = text(fields(fields(parseJson(body)).error).message) ?? body
  const why = `${provider}: ${FAILURE_COPY.why(answer.status)}`
  return new Refusal(scrub(detail ? `${why} · ${detail}` : why, key), answer.status)
}
