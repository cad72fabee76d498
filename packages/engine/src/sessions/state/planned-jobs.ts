import { fields, text } from '@pelmoria/contract'
import { originFromName, originName, stricter, type TurnOrigin } from '../../approvals'
import { sha256 } from '../../core'
import type { SessionTables } from '../tables'

interface Job {
  origin: TurnOrigin
  /** Whether the job runs only once. */
  once: boolean
}

/** The oldest job is dropped beyond this number, since the program does not report deleted or expired jobs. */
const MAX_JOBS = 50

/**
 * Stores, for each job that the agent has scheduled, the origin of the turn that scheduled it. On disk, since Claude
 * restores its jobs after a restart. A job is identified by the prompt with which it wakes the agent.
 */
export class PlannedJobs {
  #jobs: Map<string, Job> | null = null

  constructor(
    private readonly key: string,
    private readonly tables: SessionTables,
  ) {}

  /** The least trusted origin of all jobs; undefined without jobs. */
  get origin(): TurnOrigin | undefined {
    const origins = [...this.read().values()].map(({ origin }) => origin)
    return origins.length > 0 ? origins.reduce(stricter) : undefined
  }

  add(prompt: string, { origin, once }: Job): void {
    const jobs = this.read()
    const id = sha256(prompt)
    const existing = jobs.get(id)
    jobs.delete(id)
    // Two jobs with the same prompt cannot be told apart, so they share the stricter origin.
    jobs.set(
      id,
      existing
        ? { origin: stricter(existing.origin, origin), once: existing.once && once }
        : { origin, once },
    )
    const [oldest] = jobs.keys()
    if (jobs.size > MAX_JOBS && oldest !== undefined) jobs.delete(oldest)
    this.store()
  }

  /**
   * The origin of the job that wakes the agent now. Claude rewords some prompts, and an unknown one gets the least
   * trusted origin of all jobs.
   */
  originOfWake(prompt: string): TurnOrigin | undefined {
    const id = sha256(prompt)
    const job = this.read().get(id)
    if (!job) return this.origin
    if (job.once) {
      this.read().delete(id)
      this.store()
    }
    return job.origin
  }

  private read(): Map<string, Job> {
    this.#jobs ??= new Map(
      Object.entries(fields(this.tables.jobs.get(this.key))).map(([id, stored]) => {
        const { origin, once } = fields(stored)
        return [id, { origin: originFromName(text(origin) ?? null), once: once === true }]
      }),
    )
    return this.#jobs
  }

  private store(): void {
    const jobs = [...this.read()].map(([id, { origin, once }]) => [id, { origin: originName(origin), once }])
    this.tables.jobs.set(this.key, Object.fromEntries(jobs))
  }
}
