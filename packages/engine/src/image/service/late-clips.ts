import { type FlowRun, type FlowRunNode, IMAGE_DIR } from '@pelmoria/contract'
import { SerialQueue } from '../../core'
import { relOf } from '../cache/result-path'
import { roundUsd } from '../flow/usd'
import { readGraph } from '../graph-files/graph-files'
import type { SavedJob } from '../jobs/clip-job'
import type { UnawaitedClip } from '../jobs/clip-wait'
import type { FolderEvents } from './folder-events'
import type { ImageDeps } from './image-deps'
import type { LiveRuns } from './live-runs'
import { changeRun } from './run-history'
import { IMAGE_COPY } from './texts'

/**
 * Shows clips whose run no longer waited for them, for instance because it was stopped: in the chat, and in the history
 * of the run that has paid.
 */
export class LateClips {
  private readonly queue = new SerialQueue()

  constructor(
    private readonly deps: Pick<ImageDeps, 'log' | 'notify'>,
    private readonly live: LiveRuns,
    private readonly folders: FolderEvents,
  ) {}

  async add(clip: UnawaitedClip): Promise<void> {
    const { job, kind, payment, values, error } = clip
    const { cwd, sessionKey, graph, nodeId: node } = job
    if (error === undefined) this.deps.log('image.job.collected', null, { graph, node })
    else this.deps.log('image.job.collect-failed', null, { graph, error })
    if (sessionKey === null) return // it was made for another PC, which has its own history
    if (values.length > 0 || payment?.usd) {
      const run = this.live.get(cwd, payment?.runId ?? job.runId)
      // A live run writes its line itself, at its end.
      if (run) void run.handle.done.then(() => this.addToHistory(clip))
      else await this.addToHistory(clip)
      // The screens list results by graph. So the chat itself shows a clip whose graph has been deleted.
      const shown = readGraph(cwd, graph) ? [] : values.map(({ path }) => `${IMAGE_DIR}/${relOf(cwd, path)}`)
      this.deps.notify(sessionKey, IMAGE_COPY.lateClip(graph, kind, payment?.usd, error, shown))
    }
    this.folders.changed(sessionKey, cwd)
  }

  /** One clip after the other, since each changes the line that the one before has written. */
  private addToHistory({ job, payment, values, error }: UnawaitedClip): Promise<void> {
    const { cwd } = job
    const { runId, nodeId } = payment ?? job
    return this.queue.run(cwd, () =>
      changeRun(cwd, runId, (known = runOf(job, runId)) => {
        const costUsd = payment?.usd ?? known.nodes[nodeId]?.costUsd ?? 0
        const node: FlowRunNode =
          error === undefined
            ? { state: 'done', costUsd, files: values.map(({ path }) => relOf(cwd, path)) }
            : { state: 'failed', costUsd, error }
        const nodes = { ...known.nodes, [nodeId]: node }
        const usd = Object.values(nodes).reduce((sum, { costUsd }) => sum + costUsd, 0)
        return { ...known, nodes, costUsd: roundUsd(usd) }
      }),
    )
  }
}

/** The record of a run that ended in a crash and therefore is not in the history. */
const runOf = ({ graph, submittedAt, estimateUsd, by }: SavedJob, id: string): FlowRun => ({
  id,
  graph,
  status: 'cancelled',
  startedAt: submittedAt,
  endedAt: submittedAt,
  estimateUsd,
  costUsd: 0,
  by,
  nodes: {},
})
