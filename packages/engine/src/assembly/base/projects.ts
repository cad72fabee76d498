import { addProject, type ProjectDeps, ProjectStore, projectMethods } from '../../projects'
import type { EngineCore } from '../engine-core'
import type { ToolServers } from './tool-servers'
import type { Upkeep } from './upkeep'

interface ProjectNeeds {
  tools(): ToolServers
  upkeep(): Upkeep
}

export type Projects = ReturnType<typeof createProjects>

/** The folders in which the person works, with what other areas know of them. */
export const createProjects = (core: EngineCore, { tools, upkeep }: ProjectNeeds) => {
  const { sessions } = core
  const store = new ProjectStore(core.db, core.clock)
  const deps: ProjectDeps = {
    ...core,
    projects: store,
    zunDir: core.world.zunDir,
    conversations: {
      lastActiveAt: (id) => sessions().lastActiveAt(id),
      removeProject: (id) => sessions().removeProject(id),
    },
    toolAvailable: (tool) => tools().toolAvailable(tool, 'project'),
    remoteOf: (folder) => upkeep().remoteOf(folder),
    buildGraph: (id, folder) => upkeep().harness.graphs.buildGraph(id, folder),
  }
  return {
    store,
    add: (dir: string, name?: string) => addProject(deps, dir, name),
    methods: [projectMethods(deps)],
  }
}
