import { bounded } from '../../core'
import { ClipJobs } from '../jobs/clip-jobs'
import { FolderEvents } from './folder-events'
import type { ImageDeps, OtherPc } from './image-deps'
import { ImageRuns } from './image-runs'
import { LateClips } from './late-clips'
import { type FindNodeFile, nodeFiles } from './node-files'
import { type OfferedNode, remoteDecide } from './remote-runs'
import { resumeGraphs } from './resume-graphs'
import { RunRequests } from './run-requests'

/** How long a quit waits for runs to end and for pending submissions. */
const STOP_MS = 8000

/** The generation graphs of all conversations, as used by the pages' methods and the agents' tools. */
export class ImageService {
  readonly folders: FolderEvents
  readonly runs: ImageRuns
  /** Starts runs with the consent that they need. */
  readonly requests: RunRequests
  private readonly clips: ClipJobs
  private readonly lateClips: LateClips

  constructor(readonly deps: ImageDeps) {
    this.folders = new FolderEvents(deps)
    const { jobs: index, clock, videoPollMs: pollMs } = deps
    this.clips = new ClipJobs({
      ...deps,
      index,
      pollMs,
      now: () => clock.now(),
      models: () => this.runs.models,
      unawaited: (clip) => this.lateClips.add(clip),
    })
    this.runs = new ImageRuns(deps, this.folders, this.clips)
    this.lateClips = new LateClips(deps, this.runs.live, this.folders)
    this.requests = new RunRequests(deps, this.runs, this.folders)
  }

  /** The person's other PCs. Empty when nobody is signed in or the list cannot be loaded. */
  async pcs(): Promise<OtherPc[]> {
    try {
      return (await this.deps.pcs?.()) ?? []
    } catch {
      return []
    }
  }

  /** Lets other areas find the files that a graph's nodes have generated. */
  nodeFiles(cwd: string): Promise<FindNodeFile> {
    return nodeFiles(cwd, this.runs.live)
  }

  /** Decides whether a node that another PC sent may run here. */
  remoteDecide(offered: OfferedNode): Promise<'run' | 'declined'> {
    return remoteDecide(offered, this.deps)
  }

  /** Resumes the clips that were being made when the application ended. Returns their number. */
  resumePending(): number {
    const saved = this.clips.readSavedJobs()
    // The graphs first: a run that waits for its clip shows it and says what it has cost.
    void resumeGraphs(saved, this.deps, this.runs, this.folders).finally(() => this.clips.resume(saved))
    return saved.length
  }

  /** Refuses new runs and stops the current ones. Submitted clip jobs are saved for the next start. */
  async stop(): Promise<void> {
    const ended = Promise.all([this.runs.stop(), this.clips.stop()])
    await bounded(ended, { ms: STOP_MS, clock: this.deps.clock }).catch(() => {}) // the quit goes on
    this.folders.stop()
  }
}
