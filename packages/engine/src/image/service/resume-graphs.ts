import { errorText } from '../../core'
import type { SavedJob } from '../jobs/video-jobs'
import type { FolderEvents } from './folder-events'
import type { ImageDeps } from './image-deps'
import type { ImageRuns } from './image-runs'
import { IMAGE_COPY } from './texts'

/** The saved jobs of one graph. */
interface JobGroup extends Pick<SavedJob, 'cwd' | 'graph' | 'by'> {
  sessionKey: string
  jobs: number
}

/** Groups the jobs by graph. Clips for other PCs are left out: they have no conversation and no graph to resume. */
const groupsOf = (saved: readonly SavedJob[]): JobGroup[] => {
  const groups = new Map<string, JobGroup>()
  for (const { cwd, graph, by, sessionKey } of saved) {
    if (sessionKey === null) continue
    const id = JSON.stringify([cwd, graph])
    const group = groups.get(id) ?? { cwd, graph, by, sessionKey, jobs: 0 }
    groups.set(id, group)
    group.jobs += 1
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
  const resume = async ({ cwd, graph, by, sessionKey, jobs }: JobGroup) => {
    deps.notify(sessionKey, IMAGE_COPY.resumed(jobs))
    folders.watch(sessionKey, cwd)
    try {
      const plan = await runs.plan({ cwd, name: graph })
      runs.begin(plan, { sessionKey, by, resumeOnly: true })
      deps.log('image.run.resumed', null, { graph, jobs })
    } catch (error) {
      deps.log('image.run.resume-failed', null, { graph, error: errorText(error) })
    }
  }
  await Promise.all(groupsOf(saved).map(resume))
}
