import { existsSync } from 'node:fs'
import type { EngineEvent } from '@pelmoria/contract'
import { type Clock, type Emit, systemClock, type Timer } from '../core'
import { type WatchFolder, watchFolder } from './folder-watch'
import { WatchedFolder } from './watched-folder'

/** How long a folder must be quiet before its events go out. */
export const SETTLE_MS = 150

/** The types of the events that carry a session key and nothing else. */
type SessionEventType = {
  [E in EngineEvent as E['type']]: { type: E['type']; sessionKey: string } extends E ? E['type'] : never
}[EngineEvent['type']]

export interface FolderBoardsOptions {
  emit: Emit
  clock?: Clock
  /** The folder to watch in a project folder. */
  dirOf(cwd: string): string
  event: SessionEventType | ((sessionKey: string) => EngineEvent)
  /** Whether `watch` creates a missing folder, unless its caller says otherwise. */
  create?: boolean
  /** Whether sub-folders are watched too. Does not apply to the parent that is watched while the folder is missing. */
  recursive?: boolean
  watch?: WatchFolder
}

interface Entry {
  sessions: Set<string>
  folder: WatchedFolder
  timer: Timer | null
}

/** Watches one kind of project sub-folder, and turns a burst of changes into one event per conversation. */
export class FolderBoards {
  /** By the folder's path: conversations of one project share a watch. */
  private readonly entries = new Map<string, Entry>()
  private readonly clock: Clock

  constructor(private readonly options: FolderBoardsOptions) {
    this.clock = options.clock ?? systemClock
  }

  /** Never throws. A folder that cannot be watched now is retried by the next call. */
  watch(sessionKey: string, cwd: string, create = this.options.create ?? false): void {
    if (!existsSync(cwd)) return
    const dir = this.options.dirOf(cwd)
    const entry = this.entries.get(dir) ?? this.add(cwd, dir)
    entry.sessions.add(sessionKey)
    entry.folder.ensure(create)
  }

  forget(sessionKey: string): void {
    for (const [dir, entry] of this.entries) {
      entry.sessions.delete(sessionKey)
      if (entry.sessions.size === 0) this.remove(dir, entry)
    }
  }

  stop(): void {
    for (const [dir, entry] of this.entries) this.remove(dir, entry)
  }

  /** The conversations that watch this folder (a result of `dirOf`). */
  sessionsFor(dir: string): string[] {
    return [...(this.entries.get(dir)?.sessions ?? [])]
  }

  private add(cwd: string, dir: string): Entry {
    const { recursive = false, watch = watchFolder } = this.options
    const folder = new WatchedFolder({
      cwd,
      dir,
      recursive,
      watch,
      changed: () => this.scheduleEvents(entry),
    })
    const entry: Entry = { sessions: new Set(), folder, timer: null }
    this.entries.set(dir, entry)
    return entry
  }

  private remove(dir: string, entry: Entry): void {
    if (entry.timer) this.clock.clearTimeout(entry.timer)
    entry.folder.close()
    this.entries.delete(dir)
  }

  private scheduleEvents(entry: Entry): void {
    const { emit, event } = this.options
    if (entry.timer) this.clock.clearTimeout(entry.timer)
    entry.timer = this.clock.setTimeout(() => {
      entry.timer = null
      for (const sessionKey of [...entry.sessions]) {
        emit(typeof event === 'function' ? event(sessionKey) : ({ type: event, sessionKey } as EngineEvent))
      }
    }, SETTLE_MS)
  }
}
