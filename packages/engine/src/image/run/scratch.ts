import { rm } from 'node:fs/promises'
import { makeTempFolder } from '../temp-folder'

/** A private folder that is made when it is first asked for. */
export class Scratch {
  private folder: Promise<string> | undefined

  readonly path = (): Promise<string> => {
    this.folder ??= makeTempFolder()
    return this.folder
  }

  async remove(): Promise<void> {
    // A program that was stopped may still hold a file; a later process removes it.
    await this.folder
      ?.then((folder) => rm(folder, { recursive: true, force: true, maxRetries: 3 }))
      .catch(() => {})
  }
}
