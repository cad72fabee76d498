import type { EngineClient, ProjectView } from '@pelmoria/contract'
import { useAnswer } from '../client/use-answer'
import { useWindowEvent } from '../kit'

interface Projects {
  /** In the engine's order; undefined until the first answer. */
  projects?: ProjectView[]
  /** Why the latest call failed. */
  problem?: string
}

/** The person's projects, kept current. */
export const useProjects = (client: EngineClient): Projects => {
  const { answer, problem, reload } = useAnswer(
    client,
    'project.list',
    {},
    ({ type }) => type === 'project.changed',
  )
  // The person may have renamed or restored a project's folder in the file manager.
  useWindowEvent('focus', reload)
  return { projects: answer?.projects, problem }
}

/** One project, kept current; null while it is not known. */
export const useProject = (client: EngineClient, projectId: string | undefined): ProjectView | null =>
  useProjects(client).projects?.find(({ id }) => id === projectId) ?? null
