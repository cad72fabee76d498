/** The listeners of one notice, in the order of their registration. One that fails does not stop the others. */
export class Listeners<Args extends unknown[] = []> {
  private readonly all = new Set<{ run(...args: Args): void }>()

  /** Gives the remover. */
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
