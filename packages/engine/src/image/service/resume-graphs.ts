import { errorText } from '../../core'
import type { ClipKind, ModelAdapter } from '../flow/model-adapter'
import type { SavedJob } from '../jobs/clip-job'
import type { FolderEvents } from './folder-events'
import type { ImageDeps } from './image-deps'
import type { ImageRuns } from './image-runs'
import { IMAGE_COPY } from './texts'

/** The saved jobs of one graph. */
interface JobGroup extends Pick<SavedJob, 'cwd' | 'graph' | 'by'> {
  sessionKey: string
  /** The kind of each job's clip. */
  kinds: ClipKind[]
}

/** Groups the jobs by graph. Clips for other PCs are left out: they have no conversation and no graph to resume. */
const groupsOf = (saved: readonly SavedJob[], models: readonly ModelAdapter[]): JobGroup[] => {
  const groups = new Map<string, JobGroup>()
  for (const { cwd, graph, by, sessionKey, model } of saved) {
    if (sessionKey === null) continue
    const id = JSON.stringify([cwd, graph])
    const group = groups.get(id) ?? { cwd, graph, by, sessionKey, kinds: [] }
    groups.set(id, group)
    group.kinds.push(models.find(({ id }) => id === model)?.output ?? 'video')
  }
  return [...groups.values()]
}

/** Resumes the graphs whose clips were being made when the application ended. Pays for nothing new. */
export const resumeGraphs = async (
  saved: readonly SavedJob[],
  deps: Pick<ImageDeps, 'notify' | 'log'>,
  runs: ImageRuns,
  folders: FolderEvents,
): Promise<void> => {
  const resume = async ({ cwd, graph, by, sessionKey, kinds }: JobGroup) => {
    deps.notify(sessionKey, IMAGE_COPY.resumed(kinds))
    folders.watch(sessionKey, cwd)
    try {
      const plan = await runs.plan({ cwd, name: graph })
      runs.begin(plan, { sessionKey, by, resumeOnly: true })
      deps.log('image.run.resumed', null, { graph, jobs: kinds.length })
    } catch (error) {
      deps.log('image.run.resume-failed', null, { graph, error: errorText(error) })
    }
  }
  await Promise.all(groupsOf(saved, runs.models).map(resume))
}
