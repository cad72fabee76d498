import { keptWork } from './kept-work'

const copyOf = (place: string) => `${place}-copy`

/** Copies of work that is still on screen, for the case that its window crashes. Places are those of `keptWork`. */
export const crashCopies = {
  /** Without work, the copy goes. */
  put: (place: string, work: unknown): void => keptWork.put(copyOf(place), work),

  take: <Work>(place: string): Work | undefined => keptWork.take<Work>(copyOf(place)),

  /** Keeps other windows from the copy, until the answer is called or this window has gone. */
  hold(place: string): () => void {
    let release = () => {}
    const released = new Promise<void>((resolve) => {
      release = resolve
    })
    globalThis.navigator?.locks?.request(copyOf(place), () => released).catch(() => {}) // the window is going
    return release
  },

  async isHeld(place: string): Promise<boolean> {
    const locks = await globalThis.navigator?.locks?.query()
    return locks?.held?.some(({ name }) => name === copyOf(place)) ?? false
  },
}
