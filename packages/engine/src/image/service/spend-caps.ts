import type { SpendCap } from '@pelmoria/contract'
import type { ImageSpend } from '../spend/image-spend'
import type { LiveRuns } from './live-runs'
import { IMAGE_COPY } from './texts'

/** Sums of prices may be off by a rounding error. */
export const ROUNDING_USD = 1e-9

export interface PassedCap {
  cap: SpendCap
  /** For the card. */
  note: string
}

/** The limits from which on the person is asked. Money that live runs will still spend counts as spent. */
export class SpendCaps {
  constructor(
    private readonly spend: ImageSpend,
    private readonly live: Pick<LiveRuns, 'reservedUsd'>,
  ) {}

  /** The limits that a run of that price would pass. `heldUsd` is promised to other PCs. */
  passed(usd: number, sessionKey: string | null, heldUsd = 0): PassedCap[] {
    if (!(usd > 0)) return []
    const { spend, live } = this
    const { dailyCapUsd, conversationCapUsd } = spend.settings()
    const passed: PassedCap[] = []
    const today = spend.today()
    if (today + live.reservedUsd() + heldUsd + usd > dailyCapUsd + ROUNDING_USD) {
      passed.push({ cap: 'day', note: IMAGE_COPY.overDay(dailyCapUsd, today) })
    }
    if (sessionKey === null) return passed
    const here = spend.conversation(sessionKey)
    if (here + live.reservedUsd(sessionKey) + usd > conversationCapUsd + ROUNDING_USD) {
      passed.push({ cap: 'conversation', note: IMAGE_COPY.overConversation(conversationCapUsd, here) })
    }
    return passed
  }
}

/** Whether a run would pass a limit that its card did not name. */
export const passesMore = (now: readonly PassedCap[], before: readonly PassedCap[]): boolean =>
  now.some(({ cap }) => !before.some((one) => one.cap === cap))
