import { mkdirSync } from 'node:fs'
import path from 'node:path'
import {
  type AgentChildOptions,
  type AgentHandle,
  agentShare,
  PROVIDER_COPY,
  ProviderRefusal,
  readSubagent,
  readTodoDir,
  transcriptCodeMode,
} from '../agents'
import type { Harness } from '../harness'
import type { ProjectStore } from '../projects'
import { SessionManager, type SessionManagerDeps } from '../sessions'
import type { EngineCore } from './engine-core'
import type { EngineWorld } from './engine-world'
import type { ToolGateway } from './tool-gateway'

interface ConversationDeps
  extends Pick<
    SessionManagerDeps,
    | 'pcId'
    | 'approvals'
    | 'attachments'
    | 'accounts'
    | 'restoreDisplay'
    | 'permissionCheck'
    | 'memory'
    | 'childExtras'
    | 'judgeCode'
    | 'codeModeBlocked'
    | 'briefOf'
    | 'autoHide'
    | 'handoffAuto'
    | 'saidOutsideTurn'
  > {
  core: EngineCore
  world: EngineWorld
  projects: ProjectStore
  /** Its folder has the script with which agents record a lesson. */
  harness: Pick<Harness, 'enabled' | 'dir'>
  startClaude: NonNullable<EngineWorld['startChild']>
  startCodex(options: AgentChildOptions): AgentHandle
  startGemini(options: AgentChildOptions, key: string): AgentHandle
  gateway: Pick<ToolGateway, 'gatewayFor' | 'appToolsNow' | 'childEnded'>
}

/** Joins the conversations to everything that they need of the engine. */
export const createConversations = ({
  core,
  world: { userConfigDir, zunDir, handoffTuning },
  projects,
  harness,
  startClaude,
  startCodex,
  startGemini,
  gateway,
  ...deps
}: ConversationDeps): SessionManager => {
  /** These agents cannot host our tools themselves. */
  const withTools = (options: AgentChildOptions, key: string, appTools: boolean): AgentChildOptions =>
    appTools ? { ...options, gateway: gateway.gatewayFor(key) } : options

  const sessions: SessionManager = new SessionManager({
    ...core,
    ...deps,
    zunDir,
    ownAccountDir: userConfigDir,
    projectDir: (id) => projects.get(id)?.dir,
    handoffTuning,
    handoffScript: () =>
      harness.enabled && harness.dir !== null ? path.join(harness.dir, 'scripts', 'experience.py') : null,
    startChild: (options, provider, key, appTools) => {
      // The person may have cleared away the assistant's own folder, which nobody else would bring back.
      if (options.cwd === zunDir) mkdirSync(zunDir, { recursive: true })
      if (provider === 'codex') return startCodex(withTools(options, key, appTools))
      if (provider === 'gemini') return startGemini(withTools(options, key, appTools), key)
      if (provider !== 'claude') throw new ProviderRefusal(PROVIDER_COPY.notYet)
      // The children share what the machine can bear; this one is not among the live ones yet.
      return startClaude({ ...options, agentCap: agentShare(sessions.liveChildren + 1) })
    },
    appToolsNow: gateway.appToolsNow,
    childEnded: gateway.childEnded,
    readSubagent,
    readTodos: (providerSessionId) => readTodoDir(userConfigDir, providerSessionId),
    transcriptCodeMode: (providerSessionId) => transcriptCodeMode(userConfigDir, providerSessionId),
  })
  return sessions
}
