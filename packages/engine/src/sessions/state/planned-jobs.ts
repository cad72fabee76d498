import { fields, text } from '@pelmoria/contract'
import { originFromName, originName, stricter, type TurnOrigin } from '../../approvals'
import { sha256 } from '../../core'
import type { SessionTables } from '../tables'

interface Job {
  origin: TurnOrigin
  /** It comes only once. */
  once: boolean
}

/** An agent can delete its jobs, and repeated ones end by themselves; the program does not tell. */
const MOST_JOBS = 50

/**
 * Whom the jobs act for that the agent has planned for later: each keeps the origin of the turn that planned it. Claude
 * brings its jobs back after a restart, so this is stored. A job is known by the prompt with which it wakes the agent.
 */
export class PlannedJobs {
  #jobs: Map<string, Job> | null = null

  constructor(
    private readonly key: string,
    private readonly tables: SessionTables,
  ) {}

  /** The strictest of all jobs; undefined when there are none. */
  get origin(): TurnOrigin | undefined {
    const origins = [...this.read().values()].map(({ origin }) => origin)
    return origins.length > 0 ? origins.reduce(stricter) : undefined
  }

  plan(prompt: string, { origin, once }: Job): void {
    const jobs = this.read()
    const id = sha256(prompt)
    const same = jobs.get(id)
    jobs.delete(id)
    // Nobody could tell the two apart.
    jobs.set(id, same ? { origin: stricter(same.origin, origin), once: same.once && once } : { origin, once })
    const [oldest] = jobs.keys()
    if (jobs.size > MOST_JOBS && oldest !== undefined) jobs.delete(oldest)
    this.store()
  }

  /** Whom the job acts for that wakes the agent now. The program words some prompts anew; then it may be any job. */
  wake(prompt: string): TurnOrigin | undefined {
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
