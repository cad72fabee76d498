/** Limits how many tasks run at once. The others wait in order. */
export class Slots {
  private running = 0
  private readonly waiting: (() => void)[] = []

  constructor(private readonly maxRunning: number) {}

  async run<Result>(work: () => Promise<Result>): Promise<Result> {
    if (this.running < this.maxRunning) this.running++
    else await new Promise<void>((resolve) => this.waiting.push(resolve))
    try {
      return await work()
    } finally {
      const next = this.waiting.shift() // The next task takes over the slot.
      if (next) next()
      else this.running--
    }
  }
}
