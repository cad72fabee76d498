import { keptWork } from './kept-work'

const copyOf = (place: string) => `${place}-copy`

/**
 * Copies of work that a window still shows or saves, in case it crashes or closes first. Until then other windows must
 * not take them: an edit that is being saved would be saved twice, and the copy of a document may be older than its
 * screen, since reading its text takes seconds. The places are those of `keptWork`.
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

  /** Whether a window holds the lock of this copy. */
  async isHeld(place: string): Promise<boolean> {
    const locks = await globalThis.navigator?.locks?.query()
    return locks?.held?.some(({ name }) => name === copyOf(place)) ?? false
  },
}
