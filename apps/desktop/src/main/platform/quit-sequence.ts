/** Ends the application step by step. Only the first call starts it. */
export class QuitSequence {
  private readonly beforeQuit: (() => void | Promise<void>)[] = []
  private readonly willQuit: (() => void)[] = []
  private quitting: Promise<void> | undefined

  constructor(
    /** Closes the windows and the browser. */
    private readonly close: () => Promise<void>,
    private readonly exit: () => void | Promise<void>,
  ) {}

  get begun(): boolean {
    return this.quitting !== undefined
  }

  readonly onBeforeQuit = (run: () => void | Promise<void>): void => {
    this.beforeQuit.push(run)
  }

  readonly onWillQuit = (run: () => void): void => {
    this.willQuit.push(run)
  }

  readonly quit = (): Promise<void> => {
    this.quitting ??= this.run()
    return this.quitting
  }

  /** A failed step does not stop the following ones. */
  private async run(): Promise<void> {
    for (const step of [...this.beforeQuit, this.close, ...this.willQuit, this.exit]) {
      try {
        await step()
      } catch (error) {
        console.error('[pelmoria] a step of quitting failed:', error)
      }
    }
  }
}
