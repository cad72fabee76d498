import { companyTrouble, isBlockPage, LINE_BLOCKED } from '../core'
import { GoogleUnreachable } from './google-api'
import { GOOGLE_COPY } from './texts'

/** How long Google may take to begin an answer. A mail or a file also needs the time to be sent; a form is short. */
const ANSWER_MS = 30_000

/** Sends to Google, and says in plain words when it cannot be reached. An answer that has begun may take its time. */
export const reachGoogle =
  (send: typeof fetch): typeof fetch =>
  async (url, init) => {
    const late = new AbortController()
    const long = init?.body && !(init.body instanceof URLSearchParams)
    const timer = long ? undefined : setTimeout(() => late.abort(), ANSWER_MS)
    const answer = await send(url, { ...init, signal: late.signal })
      .catch((cause) => {
        const why = companyTrouble(cause) ?? GOOGLE_COPY.unreachable
        throw Object.assign(new GoogleUnreachable(why), { cause })
      })
      .finally(() => clearTimeout(timer))
    // Only a file's own bytes may be a page.
    if (!isBlockPage(answer) || /[?&]alt=media\b/.test(String(url))) return answer
    await answer.body?.cancel()
    throw new GoogleUnreachable(LINE_BLOCKED)
  }
