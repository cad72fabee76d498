import { makeTempFolder, removeTempFolder } from '../../core'

/** A private folder that is created at its first use. */
export class Scratch {
  private folder: Promise<string> | undefined

  readonly path = (): Promise<string> => {
    this.folder ??= makeTempFolder('pelmoria-flow-')
    return this.folder
  }

  async remove(): Promise<void> {
    await this.folder?.then(removeTempFolder, () => {}) // if it could not be created, the node has failed already
  }
}
