import { existsSync } from 'node:fs'
import type { Clock, Emit } from '../core'
import { FolderBoards } from '../folder-boards'
import { designDir, picturesDir, themesDir } from './design-folders'

/** Watches the design folder, and the themes and pictures in it. */
export class DesignBoards extends FolderBoards {
  private readonly inner: { dirOf: (cwd: string) => string; boards: FolderBoards }[]

  constructor(options: { emit: Emit; clock?: Clock }) {
    super({ ...options, dirOf: designDir, event: 'design.changed', create: true })
    this.inner = [themesDir, picturesDir].map((dirOf) => ({
      dirOf,
      boards: new FolderBoards({ ...options, dirOf, event: 'design.changed', recursive: true }),
    }))
  }

  /** A missing themes or pictures folder is watched later: its creation triggers a listing, which calls this again. */
  override watch(sessionKey: string, cwd: string, create?: boolean): void {
    super.watch(sessionKey, cwd, create)
    for (const { dirOf, boards } of this.inner) if (existsSync(dirOf(cwd))) boards.watch(sessionKey, cwd)
  }

  override forget(sessionKey: string): void {
    super.forget(sessionKey)
    for (const { boards } of this.inner) boards.forget(sessionKey)
  }

  override stop(): void {
    super.stop()
    for (const { boards } of this.inner) boards.stop()
  }
}
