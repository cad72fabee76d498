import { errorText } from '../../core'
import { collectJob } from '../jobs/collect-job'
import { forgetJob, readJob, type VideoJob } from '../jobs/video-job'
import { EXPIRED_MS } from '../jobs/wait-for-job'
import type { FolderEvents } from './folder-events'
import type { ImageDeps } from './image-deps'
import type { ImageRuns } from './image-runs'
import { IMAGE_COPY } from './texts'

/** The saved jobs of one graph. */
interface JobGroup {
  cwd: string
  graph: string
  sessionKey: string
  by: VideoJob['by']
  jobs: VideoJob[]
}

/** Clips that models were still making when the application ended. */
export class SavedVideoJobs {
  private readonly stopping = new AbortController()
  private resumed: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly deps: ImageDeps,
    private readonly runs: ImageRuns,
    private readonly folders: FolderEvents,
  ) {}

  /** Waits for them in the background. Returns their number. */
  resumePending(): number {
    const groups = this.groups()
    this.resumed = Promise.all(groups.map((group) => this.resume(group)))
    return groups.reduce((sum, { jobs }) => sum + jobs.length, 0)
  }

  /** The jobs stay saved for the next start. */
  async stop(): Promise<void> {
    this.stopping.abort()
    await this.resumed
  }

  private groups(): JobGroup[] {
    const groups = new Map<string, JobGroup>()
    for (const entry of this.deps.jobs.list()) {
      const { cwd, key } = entry
      const job = readJob(cwd, key)
      if (!job) {
        this.unlist(cwd, key)
        continue
      }
      const sessionKey = job.sessionKey ?? entry.sessionKey
      if (sessionKey === null) continue
      const { graph, by } = job
      const id = JSON.stringify([cwd, graph])
      const group = groups.get(id) ?? { cwd, graph, sessionKey, by, jobs: [] }
      groups.set(id, group)
      group.jobs.push(job)
    }
    return [...groups.values()]
  }

  /** The run takes the clips into its graph; whatever it leaves is collected for later ones. */
  private async resume(group: JobGroup): Promise<void> {
    const { deps, folders, runs } = this
    const { cwd, graph, sessionKey, by, jobs } = group
    deps.notify(sessionKey, IMAGE_COPY.resumed(jobs.length))
    folders.watch(sessionKey, cwd)
    try {
      const plan = await runs.plan({ cwd, name: graph })
      const { id } = runs.begin(plan, { sessionKey, by, resumeOnly: true })
      deps.log('image.run.resumed', null, { graph, jobs: jobs.length })
      await runs.live.get(cwd, id)?.handle.done
    } catch (error) {
      deps.log('image.run.resume-failed', null, { graph, error: errorText(error) })
    }
    await Promise.all(jobs.map((job) => this.collect(group, job.key)))
  }

  /** Finishes one saved job, whatever has become of its graph. */
  private async collect({ cwd, sessionKey }: JobGroup, key: string): Promise<void> {
    const { deps, folders, runs } = this
    const job = readJob(cwd, key)
    if (!job || this.stopping.signal.aborted) return
    const { graph, nodeId } = job
    await deps.keys.ready()
    const model = runs.models.find(({ id, video }) => video && id === job.model)
    const apiKey = model && deps.keys.get(model.provider)
    if (!model || !apiKey) {
      // A later start may have them, as long as the model's company keeps the clip.
      if (deps.clock.now() - job.submittedAt > EXPIRED_MS) forgetJob(cwd, key, deps.jobs)
      return
    }
    try {
      await collectJob({
        cwd,
        job,
        model,
        ctx: { key: apiKey, fetch: deps.fetch, signal: this.stopping.signal },
        now: () => deps.clock.now(),
        sleep: deps.sleep,
        pollMs: deps.videoPollMs,
        book: (spent) => deps.spend.record({ ...spent, sessionKey, origin: 'here' }),
      })
      deps.log('image.job.collected', null, { graph, node: nodeId })
    } catch (error) {
      deps.log('image.job.collect-failed', null, { graph, error: errorText(error) })
    }
    if (!readJob(cwd, key)) this.unlist(cwd, key)
    folders.changed(sessionKey, cwd)
  }

  private unlist(cwd: string, key: string): void {
    try {
      this.deps.jobs.remove(cwd, key)
    } catch {
      // The list cannot be written; the next start removes the entry.
    }
  }
}
