import { type Stats, unwatchFile, watchFile } from 'node:fs'

const POLL_MS = 1000

interface Watch {
  sessions: Set<string>
  listener(now: Stats, before: Stats): void
}

/** Polls single files for the conversations that show them. A file may be missing or be replaced. */
export class FileWatches {
  readonly #watches = new Map<string, Watch>()

  constructor(
    private readonly changed: (sessionKey: string) => void,
    private readonly pollMs = POLL_MS,
  ) {}

  watch(sessionKey: string, path: string): void {
    const watch = this.#watches.get(path) ?? this.#start(path)
    watch.sessions.add(sessionKey)
  }

  forget(sessionKey: string): void {
    for (const [path, { sessions }] of this.#watches) {
      sessions.delete(sessionKey)
      if (sessions.size === 0) this.#unwatch(path)
    }
  }

  stop(): void {
    for (const path of this.#watches.keys()) this.#unwatch(path)
  }

  #start(path: string): Watch {
    const sessions = new Set<string>()
    let missing = false
    const listener: Watch['listener'] = (now, before) => {
      // Ignore reports without a change, but not the return of a file: its `before` is the state before it disappeared,
      // which may be the same.
      const isUnchanged = now.mtimeMs === before.mtimeMs && now.size === before.size && now.ino === before.ino
      const hasReturned = missing && now.ino !== 0
      missing = now.ino === 0
      if (!isUnchanged || hasReturned) for (const key of sessions) this.changed(key)
    }
    watchFile(path, { interval: this.pollMs, persistent: false }, listener)
    this.#watches.set(path, { sessions, listener })
    return { sessions, listener }
  }

  #unwatch(path: string): void {
    unwatchFile(path, this.#watches.get(path)?.listener)
    this.#watches.delete(path)
  }
}
