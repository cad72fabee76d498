import type { GithubRemote } from '@pelmoria/contract'
import { bounded, type Clock } from '../../core'

/** A look at a folder counts for this long. */
const REMOTE_TTL_MS = 60_000
/** Nobody waits longer for one; the last known answer serves until it is there. */
const REMOTE_WAIT_MS = 300

interface Look {
  at: number
  found: Promise<GithubRemote | null>
  /** What the latest finished look found; absent before the first. */
  known?: GithubRemote | null
  /** Somebody went on with what was known before. */
  late: boolean
}

interface RemoteDeps {
  clock: Clock
  look(folder: string): Promise<GithubRemote | null>
  /** Looks that nobody waited for have found something new. */
  changed(): void
}

/** Where on GitHub the projects' folders come from. */
export class GithubRemotes {
  private readonly looks = new Map<string, Look>()
  private running = 0
  private hasNews = false

  constructor(private readonly deps: RemoteDeps) {}

  async remoteOf(folder: string): Promise<GithubRemote | null> {
    const { clock } = this.deps
    const look = this.current(folder)
    return bounded(look.found, { ms: REMOTE_WAIT_MS, clock }).catch(() => {
      look.late = true
      return look.known ?? null
    })
  }

  /** Waits for the look however long it takes, for a caller that cannot correct itself later. */
  lookUp(folder: string): Promise<GithubRemote | null> {
    return this.current(folder).found
  }

  /** Begins no look; undefined while none has finished. */
  lastKnown(folder: string): GithubRemote | null | undefined {
    return this.looks.get(folder)?.known
  }

  private current(folder: string): Look {
    const latest = this.looks.get(folder)
    const fresh = latest && this.deps.clock.now() - latest.at < REMOTE_TTL_MS
    return fresh ? latest : this.begin(folder, latest?.known)
  }

  private begin(folder: string, known: Look['known']): Look {
    const { clock, look: find, changed } = this.deps
    const found = find(folder).catch(() => null) // the folder has gone, or the engine has stopped
    const look: Look = { at: clock.now(), found, known, late: false }
    this.looks.set(folder, look)
    this.running++
    found.then((remote) => {
      const isNew = JSON.stringify(remote) !== JSON.stringify(look.known ?? null)
      look.known = remote
      this.hasNews ||= look.late && isNew
      // Told once for all: each time, every page asks for the list of all projects again.
      if (--this.running > 0 || !this.hasNews) return
      this.hasNews = false
      changed()
    })
    return look
  }
}
