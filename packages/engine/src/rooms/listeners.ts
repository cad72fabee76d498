/** Listeners that are called in the order of their registration. One that fails does not stop the others. */
export class Listeners<Args extends unknown[]> {
  private readonly listeners = new Set<(...args: Args) => void>()

  readonly add = (listener: (...args: Args) => void): (() => void) => {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  call(...args: Args): void {
    for (const listener of [...this.listeners]) {
      try {
        listener(...args)
      } catch (error) {
        console.error('[pelmoria] a listener of team rooms failed', error)
      }
    }
  }

  clear(): void {
    this.listeners.clear()
  }
}
