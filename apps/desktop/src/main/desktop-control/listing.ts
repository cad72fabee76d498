import type { AgentDesktopUpstream } from './agent-desktop-upstream'
import { DesktopView } from './desktop-view'
import { listingFailed } from './texts'
import {
  appsIn,
  type DesktopApp,
  type DesktopWindow,
  envelopeOf,
  failed,
  windowsIn,
} from './upstream-results'

const LIST_MS = 1500

type Lists = Promise<[DesktopApp[], DesktopWindow[]]>

/** Caches the latest list of applications and windows for a moment. */
export class Listing {
  private latest: { time: number; lists: Lists } | undefined

  constructor(
    private readonly upstream: Pick<AgentDesktopUpstream, 'call'>,
    private readonly selfPids: () => Promise<ReadonlySet<number>>,
  ) {}

  /** Starts a new listing. If it fails, only those who await it get the error. */
  renew(): Lists {
    const lists = Promise.all([
      this.list('desktop_list_apps').then(appsIn),
      this.list('desktop_list_windows').then(windowsIn),
    ])
    lists.catch(() => {})
    this.latest = { time: Date.now(), lists }
    return lists
  }

  async view({ force = false } = {}): Promise<DesktopView> {
    const { latest } = this
    const recent = !force && latest && Date.now() - latest.time <= LIST_MS
    const [apps, windows] = await (recent ? latest.lists : this.renew())
    return new DesktopView(apps, windows, await this.selfPids())
  }

  /**
   * Throws if the listing fails. A failure must not look like an empty desktop, on which no window would be recognised
   * as ours.
   */
  private async list(tool: string) {
    const result = await this.upstream.call(tool, {}, false)
    if (failed(result))
      throw new Error(listingFailed(tool, JSON.stringify(envelopeOf(result).error ?? result.content)))
    return result
  }
}
