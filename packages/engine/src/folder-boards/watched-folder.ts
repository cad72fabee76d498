import { existsSync, mkdirSync } from 'node:fs'
import { basename } from 'node:path'
import { linkOnTheWay, nearest } from '../core'
import { type FolderWatch, folderIdentity, type WatchFolder } from './folder-watch'

interface WatchedFolderOptions {
  cwd: string
  dir: string
  recursive: boolean
  watch: WatchFolder
  changed(): void
}

interface LiveWatch {
  watcher: FolderWatch
  /** The folder itself or, while that is missing, its parent or the project folder. */
  target: string
  identity: string | null
}

/** Watches one folder of a project, also across its deletion and creation. Never throws. */
export class WatchedFolder {
  private live: LiveWatch | null = null

  constructor(private readonly options: WatchedFolderOptions) {}

  /** Starts the watch, or restarts it when it no longer watches the right folder. */
  ensure(createMissing: boolean): void {
    const { live } = this
    const { dir, changed } = this.options
    if (live && this.isCurrent(live) && (live.target === dir || !createMissing)) return
    const missedChange = live !== null && (live.target === dir || existsSync(dir))
    this.start(createMissing)
    if (missedChange) changed()
  }

  close(): void {
    this.live?.watcher.close()
    this.live = null
  }

  private isCurrent({ target, identity }: LiveWatch): boolean {
    const { cwd, dir } = this.options
    return nearest(cwd, dir) === target && folderIdentity(target) === identity
  }

  private start(create: boolean): void {
    const { cwd, dir, recursive, watch } = this.options
    this.close()
    if (linkOnTheWay(cwd, dir)) return
    try {
      if (create) mkdirSync(dir, { recursive: true })
      const target = nearest(cwd, dir)
      const identity = folderIdentity(target)
      const listener = {
        changed: (name?: string | null) => this.onReport(name),
        failed: () => this.onFailure(),
      }
      this.live = {
        target,
        identity,
        watcher: watch(target, listener, { recursive: recursive && target === dir }),
      }
      // Another process may have created the next folder on the path before the watch began.
      if (nearest(cwd, dir) !== target) this.onReport()
    } catch {
      // Left unwatched until the next `ensure`; listings still read the folder.
    }
  }

  /** Windows reports the deletion of the folder as a failure of its watch. Handle that like any other change. */
  private onFailure(): void {
    if (this.live && !this.isCurrent(this.live)) this.onReport()
    else this.close()
  }

  /** Handles a change in the watched folder. While `dir` is missing, that is a folder above it. */
  private onReport(name?: string | null): void {
    const { live } = this
    const { cwd, dir, changed } = this.options
    if (!live) return
    // A folder that is deleted and created again within one clock tick has the same identity, but its deletion is still
    // reported, under the folder's own name.
    const stale = !this.isCurrent(live) || name === basename(live.target)
    if (live.target === dir) {
      if (stale) this.start(false)
      changed()
    } else if (stale && !linkOnTheWay(cwd, dir)) {
      this.start(false)
      if (existsSync(dir)) changed()
    }
  }
}
