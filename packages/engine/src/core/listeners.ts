/**
 * The listeners of one event, called in the order in which they were added. An error in one does not stop the others.
 */
export class Listeners<Args extends unknown[] = []> {
  private readonly all = new Set<{ run(...args: Args): void }>()

  /** Returns a function that removes the listener. */
  readonly add = (run: (...args: Args) => void): (() => void) => {
    const listener = { run }
    this.all.add(listener)
    return () => void this.all.delete(listener)
  }

  readonly emit = (...args: Args): void => {
    for (const { run } of [...this.all]) {
      try {
        run(...args)
      } catch (error) {
        console.error('[pelmoria] a listener failed', error)
      }
    }
  }

  clear(): void {
    this.all.clear()
  }
}
