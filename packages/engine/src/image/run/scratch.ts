import { makeTempFolder, removeTempFolder } from '../../core'

/** A private folder that is made when it is first asked for. */
export class Scratch {
  private folder: Promise<string> | undefined

  readonly path = (): Promise<string> => {
    this.folder ??= makeTempFolder('pelmoria-flow-')
    return this.folder
  }

  async remove(): Promise<void> {
    await this.folder?.then(removeTempFolder, () => {}) // One that could not be made failed the node.
  }
}
