import { fields, parseJson, text } from '@pelmoria/contract'
import { PROVIDER_COPY } from '../providers/texts'
import { ACP_COPY } from './texts'

const TOO_MANY_REQUESTS = 429
const NO_MONEY = 402
const REFUSED: readonly unknown[] = [400, 413]
const BAD_KEY = /^(?:Your )?API key (?:not valid|expired|was reported as leaked)/
/** A stored session can be resumed without a key. Only its first request fails, with this error. */
const NO_KEY = /^Could not load the default credentials/
const UNREADABLE = /document has no pages|process input image|image is not valid|Unsupported MIME type/i
const TOO_LONG = /token count .*exceeds|payload size exceeds|exceeds the supported page limit/i
const NO_COUNTRY = /^User location is not supported/
/** Messages about a model that no longer exists. The first two come from the service, the last from the program. */
const MODEL_GONE =
  /^models\/\S+ is not found|^This model .* no longer available|^Requested entity was not found/
const OFFLINE = /fetch failed|ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|ETIMEDOUT|^terminated$/

/** Whether the service refuses the message itself, for example because of a file that it cannot read. */
export const isRefused = (error: unknown): boolean =>
  REFUSED.includes(fields(error).code) && !isAccountFailure(failureText(error))

const isAccountFailure = (translated: string): boolean =>
  translated === ACP_COPY.noCountry || isKeyFailure(translated)

/** Whether the service refuses a file, a picture or the length, and not, for example, the country or the account. */
export const isContentRefused = (error: unknown): boolean =>
  [ACP_COPY.unreadable, ACP_COPY.tooLong].includes(failureText(error))

/** Whether the key with which the program was started is missing or invalid. */
export const isKeyFailure = (translated: string): boolean =>
  translated === ACP_COPY.badKey || translated === PROVIDER_COPY.geminiLogin

/** Translates common failures for the person; the program passes on the service's English text. */
export const failureText = (error: unknown): string => {
  const { code, message } = fields(error)
  const said = text(message) ?? ''
  if (code === TOO_MANY_REQUESTS) return ACP_COPY.limit
  if (code === NO_MONEY) return ACP_COPY.noCredit
  if (OFFLINE.test(said)) return ACP_COPY.noConnection
  const serviceError = fields(fields(parseJson(said)).error)
  if (Number(serviceError.code) >= 500) return ACP_COPY.serverDown
  const why = text(serviceError.message) ?? said
  if (NO_KEY.test(why)) return PROVIDER_COPY.geminiLogin
  if (UNREADABLE.test(why)) return ACP_COPY.unreadable
  if (TOO_LONG.test(why)) return ACP_COPY.tooLong
  if (BAD_KEY.test(why)) return ACP_COPY.badKey
  if (NO_COUNTRY.test(why)) return ACP_COPY.noCountry
  if (MODEL_GONE.test(why)) return ACP_COPY.modelGone
  return Number(code) >= 400 && Number(code) < 500 ? ACP_COPY.refused(why) : why
}
