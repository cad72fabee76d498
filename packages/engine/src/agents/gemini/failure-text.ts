import { fields, parseJson, text } from '@pelmoria/contract'
import { PROVIDER_COPY } from '../providers/texts'
import { ACP_COPY } from './texts'

const TOO_MANY_REQUESTS = 429
const NO_MONEY = 402
const REFUSED: readonly unknown[] = [400, 413]
const BAD_KEY = /^(?:Your )?API key (?:not valid|expired|was reported as leaked)/
/** A stored session opens without a key too, and only its first request fails. */
const NO_KEY = /^Could not load the default credentials/
const UNREADABLE = /document has no pages|process input image|image is not valid|Unsupported MIME type/i
const TOO_LONG = /token count .*exceeds|payload size exceeds|exceeds the supported page limit/i
const OFFLINE = /fetch failed|ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|ETIMEDOUT|^terminated$/

/** The service does not take the message as it is, such as for a file that it cannot read. */
export const isRefused = (error: unknown): boolean =>
  REFUSED.includes(fields(error).code) && !isKeyFailure(failureText(error))

/** It is a file, a picture or the length that the service does not take, and not, say, the country or the account. */
export const isUnfit = (error: unknown): boolean =>
  [ACP_COPY.unreadable, ACP_COPY.tooLong].includes(failureText(error))

/** What is wrong with the key that the program was started with. */
export const isKeyFailure = (said: string): boolean =>
  said === ACP_COPY.badKey || said === PROVIDER_COPY.geminiLogin

/** The failures that anyone may meet, in the person's language; the program hands on what the server sent. */
export const failureText = (error: unknown): string => {
  const { code, message } = fields(error)
  const said = text(message) ?? ''
  if (code === TOO_MANY_REQUESTS) return ACP_COPY.limit
  if (code === NO_MONEY) return ACP_COPY.noCredit
  if (OFFLINE.test(said)) return ACP_COPY.noConnection
  const sent = fields(fields(parseJson(said)).error)
  if (Number(sent.code) >= 500) return ACP_COPY.serverDown
  const why = text(sent.message) ?? said
  if (NO_KEY.test(why)) return PROVIDER_COPY.geminiLogin
  if (UNREADABLE.test(why)) return ACP_COPY.unreadable
  if (TOO_LONG.test(why)) return ACP_COPY.tooLong
  return BAD_KEY.test(why) ? ACP_COPY.badKey : why
}
