import { type AgentChildOptions, agentShare, ProviderRefusal, readTodoDir, TODO_ENV } from '../agents'
import type { ProjectStore } from '../projects'
import { type Session, SessionManager, type SessionManagerDeps } from '../sessions'
import type { EngineCore } from './engine-core'
import type { EngineWorld } from './engine-world'
import { ownToolServers, type ToolServerDeps } from './tool-servers'

const NOT_YET = '이 버전에서는 아직 쓸 수 없어요'

interface ConversationDeps
  extends ToolServerDeps,
    Pick<SessionManagerDeps, 'pcId' | 'approvals' | 'permissionCheck' | 'memory'> {
  core: EngineCore
  world: EngineWorld
  projects: ProjectStore
  startClaude: NonNullable<EngineWorld['startChild']>
}

/** Joins the conversations to everything that they need of the engine. */
export const createConversations = ({
  core,
  world: { userConfigDir, zunDir },
  projects,
  startClaude,
  addProject,
  ...deps
}: ConversationDeps): SessionManager => {
  const sessions: SessionManager = new SessionManager({
    ...core,
    ...deps,
    zunDir,
    ownAccountDir: userConfigDir,
    projectDir: (id) => projects.get(id)?.dir,
    autoHide: () => core.settings.get('sessions.autoHide') !== 'off',
    startChild: (options, provider) => {
      if (provider !== 'claude') throw new ProviderRefusal(NOT_YET)
      // The children share what the machine can bear; this one is not among the live ones yet.
      return startClaude({ ...options, agentCap: agentShare(sessions.liveChildren + 1) })
    },
    childExtras: (session) => childExtras(session, { addProject }),
    readTodos: (providerSessionId) => readTodoDir(userConfigDir, providerSessionId),
  })
  return sessions
}

/** The person's own conversations get the application's tools; the agents of guests and checks do not. */
const childExtras = ({ kind }: Session, tools: ToolServerDeps): Partial<AgentChildOptions> =>
  kind === 'zun' || kind === 'project' ? { mcpServers: ownToolServers(tools), env: { [TODO_ENV]: '1' } } : {}
