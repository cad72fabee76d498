import { mkdirSync } from 'node:fs'
import path from 'node:path'
import {
  type AgentChildOptions,
  agentShare,
  MachineLoad,
  PROVIDER_COPY,
  ProviderRefusal,
  readSubagent,
  readTodoDir,
  transcriptCodeMode,
} from '../../agents'
import { conversationMethods, conversationSettings, SessionManager } from '../../sessions'
import { asideMethods } from '../../side-questions'
import type { Attachments } from '../attachments'
import type { EngineCore } from '../engine-core'
import type { Network } from '../network'
import { createAgentJobs } from './agent-jobs'
import type { Approvals } from './approvals'
import type { Claude } from './claude'
import { codexAgents } from './codex-agents'
import { geminiAgents } from './gemini-agents'
import type { Logins } from './logins'
import type { Projects } from './projects'
import type { Providers } from './providers'
import type { ToolServers } from './tool-servers'
import type { Upkeep } from './upkeep'

interface ConversationNeeds {
  approvals: Approvals
  attachments: Attachments
  claude: Claude
  logins: Logins
  network: Network
  projects: Projects
  providers: Providers
  tools: ToolServers
  upkeep: Upkeep
}

/** The conversations, joined to everything that they need of the engine. */
export const createConversations = (core: EngineCore, needs: ConversationNeeds) => {
  const { approvals, claude, logins, projects, providers, tools } = needs
  const attachments = needs.attachments.store
  const { teamGate } = needs.network
  const { harness } = needs.upkeep
  const { world } = core
  const { zunDir, userConfigDir } = world
  const settings = conversationSettings(core.settings, userConfigDir)
  const machine = new MachineLoad(core.clock)
  const jobs = createAgentJobs(core, { claude, logins, projects })

  const startCodex = codexAgents({ ...world, teamGate })
  const startGemini = geminiAgents({ core, world, status: providers.status, teamGate })
  /** These agents cannot host our tools themselves. */
  const withTools = (options: AgentChildOptions, key: string, appTools: boolean): AgentChildOptions =>
    appTools ? { ...options, gateway: tools.gatewayFor(key) } : options

  const sessions: SessionManager = new SessionManager({
    ...core,
    ...jobs.forSessions,
    zunDir,
    ownAccountDir: userConfigDir,
    approvals: approvals.store,
    permissionCheck: approvals.permissionCheck,
    attachments,
    accounts: logins.accounts,
    restoreDisplay: logins.restoreDisplay,
    projectDir: (id) => projects.store.get(id)?.dir,
    memory: () => machine.readMemory(),
    autoHide: settings.autoHide,
    handoffAuto: settings.handoffAuto,
    handoffTuning: world.handoffTuning,
    handoffScript: () =>
      harness.enabled && harness.dir !== null ? path.join(harness.dir, 'scripts', 'experience.py') : null,
    startChild: (options, provider, key, appTools) => {
      // The person may have cleared away the assistant's own folder, which nobody else would bring back.
      if (options.cwd === zunDir) mkdirSync(zunDir, { recursive: true })
      if (provider === 'codex') return startCodex(withTools(options, key, appTools))
      if (provider === 'gemini') return startGemini(withTools(options, key, appTools), key)
      if (provider !== 'claude') throw new ProviderRefusal(PROVIDER_COPY.notYet)
      // The children share what the machine can bear; this one is not among the live ones yet.
      return claude.startChild({ ...options, agentCap: agentShare(sessions.liveChildren + 1) })
    },
    childExtras: tools.childExtras,
    appToolsNow: tools.appToolsNow,
    childEnded: tools.childEnded,
    codeModeBlocked: claude.codeModeBlocked,
    readSubagent,
    readTodos: (providerSessionId) => readTodoDir(userConfigDir, providerSessionId),
    transcriptCodeMode: (providerSessionId) => transcriptCodeMode(userConfigDir, providerSessionId),
  })

  return {
    sessions,
    methods: [
      ...conversationMethods({
        sessions,
        projects: projects.store,
        approvals: approvals.store,
        attachments,
        providers: providers.status,
      }),
      settings.methods,
      asideMethods({ sessions, ...jobs }),
    ],
    workingAlone: () => sessions.sessions.some((session) => session.workingAlone),
    onEvent: jobs.onEvent,
    start: () => sessions.start(),
    async stop(): Promise<void> {
      try {
        await Promise.all([sessions.stop(), jobs.stop()])
      } finally {
        machine.stop()
      }
    },
  }
}
