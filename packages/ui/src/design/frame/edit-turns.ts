import type { DesignMessage } from '@pelmoria/contract'

/** A press outside a page ends the typing in it. The page then reports the typed text within this time. */
const TYPED_TEXT_MS = 1000

/** Keeps the person's edits and undos of design pages in order, however late a page or the engine answers. */
export class EditTurns {
  /** The change that is being made. */
  running: Promise<unknown> | undefined
  /** True while a page holds typed text that it has not reported. */
  private typing = false
  private onTypedText = () => {}

  /** Call it with every message of the pages. */
  handleMessage(message: DesignMessage): void {
    if (message.type !== 'typing' && message.type !== 'edit') return
    this.typing = message.type === 'typing' && message.words !== null
    if (!this.typing) this.onTypedText()
  }

  run<Answer>(change: Promise<Answer>): Promise<Answer> {
    const done = () => {
      if (this.running === run) this.running = undefined
    }
    const run = change.then(done, done)
    this.running = run
    return change
  }

  /** Runs the change after all earlier ones. Later ones wait for it. */
  async runAlone<Answer>(change: () => Promise<Answer>): Promise<Answer> {
    await this.waitForChanges()
    while (this.running) await this.running
    return this.run(change())
  }

  /** Waits for all changes so far, also for typed text that a page has not reported yet. */
  async waitForChanges(): Promise<void> {
    if (this.typing)
      await new Promise<void>((resolve) => {
        this.onTypedText = resolve
        setTimeout(resolve, TYPED_TEXT_MS)
      })
    this.typing = false
    while (this.running) await this.running
  }
}
