/*
 * Builds one set of project dependencies from the stores, the sessions and the tool servers, and
 * gives it to both the engine's project methods and the `add` function. The agents' tool server
 * and the areas that receive `addProject` share this `add`, so both take the same path to a new
 * project.
 */
import type { ProjectView } from '@pelmoria/contract'
import type { Area } from '../../area'
import type { Core } from '../../core'
import { addProject, PROJECTS_SERVER, type ProjectDeps, projectMethods, projectsMcpFor } from '../../projects'
import type { SessionManager } from '../../sessions'
import { isOwn } from '../../tool-servers'
import type { BaseNeeds } from './base-needs'
import type { ToolServers } from './tool-servers'

interface ProjectNeeds extends BaseNeeds, Pick<ProjectDeps, 'pm' | 'decisions'> {
  sessions: Pick<SessionManager, 'lastActiveAt' | 'removeProject' | 'projectMoved'>
  tools: Pick<ToolServers, 'toolAvailable'>
}

export interface Projects {
  addProject(dir: string, name?: string): Promise<ProjectView>
}

/** Creates the project list and connects it with the areas that know more about the projects. */
export const createProjects = (
  core: Core,
  { world, stores, sessions, tools, pm, decisions }: ProjectNeeds,
) => {
  const deps: ProjectDeps = {
    ...core,
    projects: stores.projects,
    zunDir: world.zunDir,
    conversations: sessions,
    pm,
    decisions,
    // The kind is fixed here, so the project code passes only the tool.
    toolAvailable: (tool) => tools.toolAvailable(tool, 'project'),
    // The arrow function keeps `stores.remotes` as `this` when the project code calls it.
    remoteOf: (folder) => stores.remotes.remoteOf(folder),
    buildGraph: (id, folder) => stores.harness.graphs.buildGraph(id, folder),
  }
  const add = (dir: string, name?: string) => addProject(deps, dir, name)
  return {
    addProject: add,
    methods: [projectMethods(deps)],
    toolServers: [{ ...PROJECTS_SERVER, available: isOwn, server: () => projectsMcpFor(add) }],
  } satisfies Area & Projects
}
