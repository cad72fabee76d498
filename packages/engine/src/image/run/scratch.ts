import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'

/** A private folder that is made when it is first asked for. */
export class Scratch {
  private folder: Promise<string> | undefined

  readonly path = (): Promise<string> => {
    this.folder ??= mkdtemp(path.join(tmpdir(), 'pelmoria-flow-'))
    return this.folder
  }

  async remove(): Promise<void> {
    // A program that was stopped may still hold a file; the system clears its temporary folder in the end.
    await this.folder
      ?.then((folder) => rm(folder, { recursive: true, force: true, maxRetries: 3 }))
      .catch(() => {})
  }
}
