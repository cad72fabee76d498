import type { DesignMessage } from '@pelmoria/contract'

/** Longer than a page takes to report the words that a press beside it has ended. */
const LAST_WORDS_MS = 1000

/** Keeps the person's edits and undos of design pages in order, however late a page or the engine answers. */
export class EditTurns {
  /** The change that is on its way. */
  running: Promise<unknown> | undefined
  private typing = false
  private wordsCame = () => {}

  /** Must get every message of the pages. */
  handleMessage(message: DesignMessage): void {
    if (message.type !== 'typing' && message.type !== 'edit') return
    this.typing = message.type === 'typing' && message.words !== null
    if (!this.typing) this.wordsCame()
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

  /** Waits for all changes so far, and for the words whose typing the press on a button has just ended. */
  async waitForChanges(): Promise<void> {
    if (this.typing)
      await new Promise<void>((resolve) => {
        this.wordsCame = resolve
        setTimeout(resolve, LAST_WORDS_MS)
      })
    this.typing = false
    while (this.running) await this.running
  }
}
