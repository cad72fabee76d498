import type { SpendCap } from '@pelmoria/contract'
import { orderedClips } from '../jobs/ordered-clips'
import type { ImageDeps } from './image-deps'
import type { LiveRuns } from './live-runs'
import { IMAGE_COPY } from './texts'

/** Sums of prices may be off by a rounding error. */
export const ROUNDING_USD = 1e-9

export interface PassedCap {
  cap: SpendCap
  /** For the card. */
  note: string
}

interface PricedRun {
  usd: number
  /** Absent for a node that another PC sent. */
  sessionKey?: string
  /** The folder and the name of its graph. */
  cwd?: string
  name?: string
  /** Money promised to other PCs, where the caller knows it. */
  promisedUsd?: number
}

/** The limits from which on the person is asked. Money that is spoken for counts as spent. */
export class SpendCaps {
  constructor(
    private readonly deps: Pick<ImageDeps, 'spend' | 'jobs' | 'clock' | 'promisedUsd'>,
    private readonly live: Pick<LiveRuns, 'all' | 'reservedUsd'>,
  ) {}

  /** The limits that the run would pass. */
  passed(run: PricedRun): PassedCap[] {
    const { usd, sessionKey } = run
    if (!(usd > 0)) return []
    const { deps, live } = this
    const { spend, promisedUsd } = deps
    const { dailyCapUsd, conversationCapUsd } = spend.settings()
    const passed: PassedCap[] = []
    const clips = this.clipsBeside(run)
    const today = spend.today()
    const promised = run.promisedUsd ?? promisedUsd?.() ?? 0
    if (today + live.reservedUsd() + sumOf(clips) + promised + usd > dailyCapUsd + ROUNDING_USD) {
      passed.push({ cap: 'day', note: IMAGE_COPY.overDay(dailyCapUsd, today) })
    }
    if (sessionKey === undefined) return passed
    const here = spend.conversation(sessionKey)
    const clipsHere = clips.filter((clip) => clip.sessionKey === sessionKey)
    if (here + live.reservedUsd(sessionKey) + sumOf(clipsHere) + usd > conversationCapUsd + ROUNDING_USD) {
      passed.push({ cap: 'conversation', note: IMAGE_COPY.overConversation(conversationCapUsd, here) })
    }
    return passed
  }

  /** Clips still being made for runs that have ended. A new run of their graph has them in its own price. */
  private clipsBeside(run: PricedRun) {
    const priced = [run, ...this.live.all().map(({ cwd, view }) => ({ cwd, name: view.graph }))]
    return orderedClips(this.deps.jobs, this.deps.clock.now()).filter(
      ({ cwd, graph }) => !priced.some((other) => other.cwd === cwd && other.name === graph),
    )
  }
}

const sumOf = (clips: readonly { estimateUsd: number }[]): number =>
  clips.reduce((sum, { estimateUsd }) => sum + estimateUsd, 0)

/** Whether a run would pass a limit that its card did not name. */
export const passesMore = (now: readonly PassedCap[], before: readonly PassedCap[]): boolean =>
  now.some(({ cap }) => !before.some((one) => one.cap === cap))
