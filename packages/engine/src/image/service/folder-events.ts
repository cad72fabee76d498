import type { EngineEvent } from '@pelmoria/contract'
import type { Clock, Emit } from '../../core'
import { FolderBoards, type WatchFolder } from '../../folder-boards'
import { imageDir } from '../graph-files/image-folder'

/** Sends a folder's graph, run and result events to every conversation of that folder. */
export class FolderEvents extends FolderBoards {
  constructor(private readonly deps: { emit: Emit; clock: Clock; watch?: WatchFolder }) {
    super({ ...deps, dirOf: imageDir, event: 'image.changed' })
  }

  /** Sends an event to the run's conversation and to every other one that watches the folder. */
  emitToFolder(sessionKey: string, cwd: string, event: (sessionKey: string) => EngineEvent): void {
    for (const key of new Set([sessionKey, ...this.sessionsFor(imageDir(cwd))])) {
      this.deps.emit(event(key))
    }
  }

  changed(sessionKey: string, cwd: string): void {
    this.emitToFolder(sessionKey, cwd, (key) => ({ type: 'image.changed', sessionKey: key }))
  }
}
