import { keptWork } from './kept-work'

const copyOf = (place: string) => `${place}-copy`

/**
 * Copies of work that is still on screen, in case its window crashes. Their places are those of `keptWork`. A document
 * needs them, since reading its text takes seconds: its copy is older than the screen, so no other window may take it.
 */
export const crashCopies = {
  /** Without `work`, deletes the copy. */
  put: (place: string, work: unknown): void => keptWork.put(copyOf(place), work),

  take: <Work>(place: string): Work | undefined => keptWork.take<Work>(copyOf(place)),

  /** Locks the copy against other windows, until the returned function is called or this window closes. */
  hold(place: string): () => void {
    let release = () => {}
    const released = new Promise<void>((resolve) => {
      release = resolve
    })
    globalThis.navigator?.locks?.request(copyOf(place), () => released).catch(() => {}) // the window is closing
    return release
  },

  async isHeld(place: string): Promise<boolean> {
    const locks = await globalThis.navigator?.locks?.query()
    return locks?.held?.some(({ name }) => name === copyOf(place)) ?? false
  },
}
