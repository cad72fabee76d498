import { SerialQueue } from '../../core'

type Verdict = 'run' | 'declined'

/** Asks the person about one job at a time, and knows what the jobs that they agreed to may still cost. */
export class Consents {
  private readonly questions = new SerialQueue()
  private readonly reserved = new Map<string, number>()

  get reservedUsd(): number {
    return [...this.reserved.values()].reduce((sum, promised) => sum + promised, 0)
  }

  /** `decide` is told what has been promised to other jobs. */
  ask(job: string, usd: number, decide: (reservedUsd: number) => Promise<Verdict>): Promise<Verdict> {
    return this.questions.run('', async () => {
      const verdict = await decide(this.reservedUsd)
      if (verdict === 'run') this.reserved.set(job, usd)
      return verdict
    })
  }

  /** The job has ended. */
  release(job: string): void {
    this.reserved.delete(job)
  }
}
