import { companyNetworkTrouble, isBlockPage, LINE_BLOCKED } from '../core'
import { GoogleUnreachable } from './google-api'
import { GOOGLE_COPY } from './texts'

/**
 * Time limit for the start of an answer. Only requests without a body and forms have it, since uploads can take long.
 */
const ANSWER_MS = 30_000

/**
 * `fetch` for Google, with an error that the person understands when it cannot be reached. Once an answer has begun,
 * reading it has no time limit.
 */
export const reachGoogle =
  (send: typeof fetch): typeof fetch =>
  async (url, init) => {
    const late = new AbortController()
    const isUpload = init?.body && !(init.body instanceof URLSearchParams)
    const timer = isUpload ? undefined : setTimeout(() => late.abort(), ANSWER_MS)
    const answer = await send(url, { ...init, signal: late.signal })
      .catch((cause) => {
        const why = companyNetworkTrouble(cause) ?? GOOGLE_COPY.unreachable
        throw Object.assign(new GoogleUnreachable(why), { cause })
      })
      .finally(() => clearTimeout(timer))
    // A company's network may answer with a page of its own. Only the download of a file may really be a page.
    if (!isBlockPage(answer) || /[?&]alt=media\b/.test(String(url))) return answer
    await answer.body?.cancel()
    throw new GoogleUnreachable(LINE_BLOCKED)
  }
