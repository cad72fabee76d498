import type { SpendCap } from '@pelmoria/contract'
import type { ImageSpend, PricedStep } from '../spend/image-spend'
import { IMAGE_COPY } from './texts'

/** Tolerance for rounding errors in sums of prices. */
export const ROUNDING_USD = 1e-9

export interface ExceededCap {
  cap: SpendCap
  /** Text for the approval card. */
  note: string
}

/** The limits that these steps would exceed, so that the person has to be asked. */
export const exceededCaps = (
  spend: ImageSpend,
  steps: readonly PricedStep[],
  /** Null for a node that another PC sent. */
  sessionKey: string | null,
): ExceededCap[] => {
  const { dailyCapUsd, conversationCapUsd } = spend.settings()
  const passed: ExceededCap[] = []
  if (exceeds(dailyCapUsd, steps, (some) => spend.todayWith(some))) {
    passed.push({ cap: 'day', note: IMAGE_COPY.overDay(dailyCapUsd, spend.today()) })
  }
  if (sessionKey === null) return passed
  if (exceeds(conversationCapUsd, steps, (some) => spend.conversationWith(some, sessionKey))) {
    const spent = spend.conversation(sessionKey)
    passed.push({ cap: 'conversation', note: IMAGE_COPY.overConversation(conversationCapUsd, spent) })
  }
  return passed
}

/** Whether the steps would exceed a limit. Steps without a price never do, even if the limit is exceeded already. */
const exceeds = (
  limitUsd: number,
  steps: readonly PricedStep[],
  sumWith: (steps: readonly PricedStep[]) => number,
): boolean => {
  const sum = sumWith(steps)
  return sum > limitUsd + ROUNDING_USD && sum > sumWith([]) + ROUNDING_USD
}

/**
 * Whether these steps need no consent: their price is within the limits, and within the allowance when another PC sent
 * them.
 */
export const runsUnasked = (
  spend: ImageSpend,
  steps: readonly PricedStep[],
  sessionKey: string | null,
): boolean => {
  if (exceededCaps(spend, steps, sessionKey).length > 0) return false
  const { autoUsd } = spend.settings().remote
  return sessionKey !== null || !exceeds(autoUsd, steps, (some) => spend.todayWith(some, 'remote'))
}

/** Whether a run would exceed a limit that its card did not name. */
export const exceedsMore = (now: readonly ExceededCap[], before: readonly ExceededCap[]): boolean =>
  now.some(({ cap }) => !before.some((one) => one.cap === cap))
