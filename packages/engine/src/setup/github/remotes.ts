import type { GithubRemote } from '@pelmoria/contract'
import { bounded, type Clock } from '../../core'

/** How long the repository of a folder is cached. */
const REMOTE_TTL_MS = 60_000
/** How long callers wait for a new lookup before they get the cached result. */
const REMOTE_WAIT_MS = 300

interface Lookup {
  at: number
  found: Promise<GithubRemote | null>
  /** The result of the last finished lookup; missing before the first. */
  known?: GithubRemote | null
  /** Whether a caller has stopped waiting for this lookup and used the older result. */
  gaveOldResult: boolean
}

interface RemoteDeps {
  clock: Clock
  readRemote(folder: string): Promise<GithubRemote | null>
  /** Called when a lookup has found something new after its callers had used the older result. */
  changed(): void
}

/** Caches which GitHub repository each project folder belongs to. */
export class GithubRemotes {
  private readonly lookups = new Map<string, Lookup>()
  private running = 0
  private hasNews = false

  constructor(private readonly deps: RemoteDeps) {}

  /** Returns the last known repository if the lookup takes too long. `changed` then reports a different result. */
  async remoteOf(folder: string): Promise<GithubRemote | null> {
    const { clock } = this.deps
    const lookup = this.freshLookup(folder)
    return bounded(lookup.found, { ms: REMOTE_WAIT_MS, clock }).catch(() => {
      lookup.gaveOldResult = true
      return lookup.known ?? null
    })
  }

  /** Waits for the lookup without a limit, for callers that cannot correct themselves later. */
  lookUp(folder: string): Promise<GithubRemote | null> {
    return this.freshLookup(folder).found
  }

  /** Returns the last result without starting a lookup. Undefined when no lookup has finished yet. */
  lastKnown(folder: string): GithubRemote | null | undefined {
    return this.lookups.get(folder)?.known
  }

  private freshLookup(folder: string): Lookup {
    const latest = this.lookups.get(folder)
    const fresh = latest && this.deps.clock.now() - latest.at < REMOTE_TTL_MS
    return fresh ? latest : this.startLookup(folder, latest?.known)
  }

  private startLookup(folder: string, known: Lookup['known']): Lookup {
    const { clock, readRemote: find, changed } = this.deps
    const found = find(folder).catch(() => null) // The folder no longer exists, or the engine has stopped.
    const lookup: Lookup = { at: clock.now(), found, known, gaveOldResult: false }
    this.lookups.set(folder, lookup)
    this.running++
    found.then((remote) => {
      const isNew = JSON.stringify(remote) !== JSON.stringify(lookup.known ?? null)
      lookup.known = remote
      this.hasNews ||= lookup.gaveOldResult && isNew
      // One event for all running lookups, since each event makes every page load the project list again.
      if (--this.running > 0 || !this.hasNews) return
      this.hasNews = false
      changed()
    })
    return lookup
  }
}
