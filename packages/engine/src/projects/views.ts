import {
  type GithubRemote,
  PROJECT_TOOL_IDS,
  type Project,
  type ProjectToolId,
  type ProjectView,
  type ToolsView,
} from '@pelmoria/contract'
import { type Emit, isReachable, type Settings } from '../core'
import { connectorsOn, readProjectTools } from '../tool-servers'
import { folderExists } from './project-store'
import { PROJECT_COPY } from './texts'

export interface ViewDeps {
  conversations: { lastActiveAt(projectId: string): number | null }
  pm: { seatOf(projectId: string): string | null }
  settings: Settings
  /** The folder of the assistant. */
  zunDir: string
  /** Whether the tool can be used at all at the moment. */
  toolAvailable(tool: ProjectToolId): boolean
  /** The GitHub repository of a folder. */
  remoteOf(folder: string): Promise<GithubRemote | null>
  emit: Emit
}

const toolSettings = ({ settings, toolAvailable }: ViewDeps, projectId: string | null) => {
  const off = readProjectTools(settings, projectId)
  return {
    tools: PROJECT_TOOL_IDS.map((id) => ({ id, on: !off[id], available: toolAvailable(id) })),
    connectors: { claudeAi: connectorsOn(settings, projectId) },
  }
}

export const projectView = async (deps: ViewDeps, project: Project): Promise<ProjectView> => {
  const { id, name, dir, starred, urgent } = project
  const reachable = await isReachable(dir, () => deps.emit({ type: 'project.changed' }))
  const missing = !reachable || !folderExists(dir)
  return {
    id,
    name,
    dir,
    missing,
    github: missing ? null : await deps.remoteOf(dir),
    lastActiveAt: deps.conversations.lastActiveAt(id),
    starred,
    urgent,
    pmSessionKey: deps.pm.seatOf(id),
    ...toolSettings(deps, id),
  }
}

/** The assistant as an entry of the project list, for the choice of its tools. */
export const assistantView = (deps: ViewDeps): ToolsView => ({
  id: 'zun',
  name: PROJECT_COPY.assistant,
  dir: deps.zunDir,
  missing: false,
  github: null,
  lastActiveAt: null,
  ...toolSettings(deps, null),
})
