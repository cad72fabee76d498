import type { Project, ProjectMethods, ProjectView } from '@pelmoria/contract'
import type { Emit, Handlers, Log } from '../core'
import { folderExists, type ProjectStore } from './project-store'
import { PROJECT_COPY } from './texts'

export interface ProjectDeps {
  projects: ProjectStore
  /** What the projects need of their conversations. */
  conversations: {
    lastActiveAt(projectId: string): number | null
    removeProject(projectId: string): Promise<void>
  }
  emit: Emit
  log: Log
}

export const projectView = ({ conversations }: ProjectDeps, project: Project): ProjectView => ({
  id: project.id,
  name: project.name,
  dir: project.dir,
  missing: !folderExists(project.dir),
  lastActiveAt: conversations.lastActiveAt(project.id),
  starred: project.starred,
  urgent: project.urgent,
})

/** What the person's "add project" does; agents come here through their tool server. */
export const addProject = (deps: ProjectDeps, dir: string, name?: string): ProjectView => {
  const project = deps.projects.add(dir, name)
  deps.log('project.add', null, { id: project.id, dir: project.dir })
  deps.emit({ type: 'project.changed' })
  return projectView(deps, project)
}

export const projectMethods = (deps: ProjectDeps): Handlers<ProjectMethods> => {
  const { projects, conversations, emit, log } = deps

  const find = (id: string): Project => {
    const project = projects.get(id)
    if (!project) throw new Error(PROJECT_COPY.notFound)
    return project
  }

  const marked = (kind: 'project.star' | 'project.urgent', id: string, on: boolean) => {
    log(kind, null, { id, on })
    emit({ type: 'project.changed' })
    return { project: projectView(deps, find(id)) }
  }

  return {
    'project.list': () => ({ projects: projects.list().map((project) => projectView(deps, project)) }),
    'project.add': ({ dir, name }) => ({ project: addProject(deps, dir, name) }),
    'project.remove': async ({ id }) => {
      await conversations.removeProject(id)
      projects.remove(id)
      log('project.remove', null, { id })
      emit({ type: 'project.changed' })
      return { ok: true }
    },
    'project.star': ({ projectId, starred }) => {
      const { id } = find(projectId)
      projects.setStarred(id, starred === true)
      return marked('project.star', id, starred === true)
    },
    'project.urgent': ({ projectId, urgent }) => {
      const { id } = find(projectId)
      projects.setUrgent(id, urgent === true)
      return marked('project.urgent', id, urgent === true)
    },
  }
}
