import { existsSync } from 'node:fs'
import { FolderBoards, type FolderBoardsOptions } from '../folder-boards'
import { designDir, themesDir } from './design-folders'

/** Watches the design folder and its themes. */
export class DesignBoards extends FolderBoards {
  private readonly themes: FolderBoards

  constructor(options: Pick<FolderBoardsOptions, 'emit' | 'clock'>) {
    super({ ...options, dirOf: designDir, event: 'design.changed', create: true })
    this.themes = new FolderBoards({ ...options, dirOf: themesDir, event: 'design.changed', recursive: true })
  }

  /** A themes folder that appears later is a change of the design folder, and the listing that follows comes here. */
  override watch(sessionKey: string, cwd: string, create?: boolean): void {
    super.watch(sessionKey, cwd, create)
    if (existsSync(themesDir(cwd))) this.themes.watch(sessionKey, cwd)
  }

  override forget(sessionKey: string): void {
    super.forget(sessionKey)
    this.themes.forget(sessionKey)
  }

  override stop(): void {
    super.stop()
    this.themes.stop()
  }
}
