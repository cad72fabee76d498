import type { Project, ProjectMethods, ProjectView, ToolsView } from '@pelmoria/contract'
import { type Handlers, isReachable, type Log } from '../core'
import { setConnectors, setProjectTools } from '../tool-servers'
import type { ProjectStore } from './project-store'
import { PROJECT_COPY } from './texts'
import { assistantView, projectView, type ViewDeps } from './views'

export interface ProjectDeps extends ViewDeps {
  projects: ProjectStore
  /** What projects need from their conversations. */
  conversations: ViewDeps['conversations'] & {
    removeProject(projectId: string): Promise<void>
    /**
     * Called after each addition, which may have given a known project a new folder. Its conversations continue there.
     */
    projectMoved(projectId: string): void
  }
  pm: ViewDeps['pm'] & { setSeat(projectId: string, key: string | null): boolean }
  /** The number of decisions that wait for the person. */
  decisions: { open(): number }
  /** Starts to build the knowledge graph of a new project. */
  buildGraph(projectId: string, folder: string): void
  log: Log
}

/** Adds a project, for the person or for an agent. */
export const addProject = async (deps: ProjectDeps, dir: string, name?: string): Promise<ProjectView> => {
  // Wait here for a drive that responds slowly, since the store reads the folder synchronously.
  if (typeof dir === 'string') await isReachable(dir)
  const project = deps.projects.add(dir, name)
  deps.conversations.projectMoved(project.id) // `add` recognises a known project whose folder was moved
  deps.log('project.add', null, { id: project.id, dir: project.dir })
  deps.emit({ type: 'project.changed' })
  deps.buildGraph(project.id, project.dir)
  return projectView(deps, project)
}

export const projectMethods = (deps: ProjectDeps): Handlers<ProjectMethods> => {
  const { projects, conversations, settings, emit, log } = deps

  const reportMark = async (kind: 'project.star' | 'project.urgent', id: string, on: boolean) => {
    log(kind, null, { id, on })
    emit({ type: 'project.changed' })
    return { project: await projectView(deps, projects.find(id)) }
  }

  /** Finds the project by its id. Null stands for the assistant. */
  const toolsTarget = (id: string): Project | null => {
    const project = id === 'zun' ? null : projects.get(id)
    if (project === undefined) throw new Error('project_not_found')
    return project
  }

  const toolsOf = async (target: Project | null): Promise<{ project: ToolsView }> => ({
    project: target ? await projectView(deps, target) : assistantView(deps),
  })

  const changeTools = (id: string, change: (projectId: string | null) => void) => {
    const target = toolsTarget(id)
    change(target?.id ?? null)
    emit({ type: 'project.changed' })
    return toolsOf(target)
  }

  return {
    'project.list': async () => {
      const views = await Promise.all(projects.list().map((project) => projectView(deps, project)))
      for (const view of views) if (!view.missing) projects.storeFolderMark(view)
      return { projects: views, decisions: deps.decisions.open() }
    },
    'project.add': async ({ dir, name }) => ({ project: await addProject(deps, dir, name) }),
    'project.remove': async ({ id }) => {
      await conversations.removeProject(id)
      projects.remove(id)
      log('project.remove', null, { id })
      emit({ type: 'project.changed' })
      return { ok: true }
    },
    'project.star': ({ projectId, starred }) => {
      const { id } = projects.find(projectId)
      projects.setStarred(id, starred === true)
      return reportMark('project.star', id, starred === true)
    },
    'project.urgent': ({ projectId, urgent }) => {
      const { id } = projects.find(projectId)
      projects.setUrgent(id, urgent === true)
      return reportMark('project.urgent', id, urgent === true)
    },
    'project.setPm': async ({ projectId, sessionKey }) => {
      const project = projects.find(projectId)
      const isKeyOrNull = sessionKey === null || typeof sessionKey === 'string'
      if (!isKeyOrNull || !deps.pm.setSeat(project.id, sessionKey)) throw new Error(PROJECT_COPY.notASeat)
      return { project: await projectView(deps, project) }
    },
    'project.toolsOf': ({ id }) => toolsOf(toolsTarget(id)),
    'project.setTools': ({ id, tools }) =>
      changeTools(id, (projectId) => setProjectTools(settings, projectId, tools)),
    'project.setConnectors': ({ id, claudeAi }) =>
      changeTools(id, (projectId) => setConnectors(settings, projectId, claudeAi === true)),
  }
}
