/*
 * Builds the session manager and joins it to the stores, tools, approvals and agent programs. A
 * conversation that needs an agent calls `startChild`, which picks the Claude, Codex or Gemini
 * starter by provider and adds what that one needs. The returned area passes approval events back
 * to the sessions and starts and stops them together with the background jobs. Many values are
 * passed as functions, so that they are read when needed and not when the engine is built.
 */
import { mkdirSync } from 'node:fs'
import path from 'node:path'
import { restoreDisplay } from '../../accounts'
import {
  type AgentChildOptions,
  type AgentHandle,
  agentShare,
  MachineLoad,
  PROVIDER_COPY,
  ProviderRefusal,
  readSubagent,
  readTodoDir,
  transcriptCodeMode,
} from '../../agents'
import { toolSummary } from '../../approvals'
import type { Area } from '../../area'
import type { AttachmentStore } from '../../attachments'
import type { Core } from '../../core'
import type { TeamGate } from '../../network'
import { conversationSettings, createSessionManager, type SessionManager } from '../../sessions'
import { asideMethods } from '../../side-questions'
import type { VaultStore } from '../../vault'
import type { Contributions } from '../contributions'
import type { Jobs } from './agent-jobs'
import type { Approvals } from './approvals'
import type { BaseNeeds } from './base-needs'
import type { Claude } from './claude'
import { codexAgents } from './codex-agents'
import { geminiAgents } from './gemini-agents'
import type { Providers } from './providers'
import type { ToolServers } from './tool-servers'

interface ConversationNeeds extends BaseNeeds {
  contributions: Pick<Contributions, 'sessionHooks'>
  approvals: Approvals
  attachments: AttachmentStore
  claude: Claude
  jobs: Jobs
  providers: Providers
  teamGate: TeamGate
  tools: ToolServers
  vault: VaultStore
  /** Whether the data were just copied from another PC, which itself resumes the work that nobody watches. */
  isNewCopy(): boolean
}

/** Creates the session manager and connects it with the rest of the engine. */
export const createConversations = (core: Core, needs: ConversationNeeds) => {
  const { world, stores, contributions, attachments, claude, jobs, providers, teamGate, tools } = needs
  // This `approvals` is the store. The permission check comes from `needs.approvals`, a different
  // object, which is therefore not unpacked above.
  const { approvals, accounts, harness, projects, ownTools } = stores
  const { zunDir, userConfigDir } = world
  const settings = conversationSettings(core.settings, userConfigDir)
  const machine = new MachineLoad(core.clock)
  // Used only if `world` brings no `restoreDisplay` of its own.
  const restoreDisplayedAccount = () =>
    restoreDisplay(userConfigDir, {
      identity: stores.identity,
      configFile: world.userClaudeJson,
      log: (line) => core.log('display.restore', null, { line }),
    })

  const startCodex = codexAgents({ ...world, teamGate })
  const startGemini = geminiAgents({
    core,
    world,
    status: providers.status,
    teamGate,
    vault: needs.vault,
    attachedIn: (text) => attachments.pathsIn(text),
  })
  /** Codex and Gemini agents cannot run our tool servers in their own process, so they use the gateway. */
  const withTools = (options: AgentChildOptions, key: string, appTools: boolean): AgentChildOptions => ({
    ...options,
    skills: tools.skills,
    ...(appTools && { gateway: tools.gatewayFor(key) }),
  })

  // `startChild` below reads `sessions`, which exists only once this call has returned, so the
  // manager must not start an agent while it is being created. Fields written after the three
  // spreads replace any of the same name in them.
  const { sessions, methods } = createSessionManager({
    ...core,
    ...jobs.forSessions,
    ...contributions.sessionHooks,
    zunDir,
    ownAccountDir: userConfigDir,
    approvals,
    permissionCheck: needs.approvals.permissionCheck,
    attachments,
    accounts,
    projects,
    providers: providers.status,
    restoreDisplay: world.restoreDisplay ?? restoreDisplayedAccount,
    projectDir: (id) => projects.get(id)?.dir,
    memory: world.memory ?? (() => machine.readMemory()),
    autoHide: settings.autoHide,
    handoffAuto: settings.handoffAuto,
    handoffTuning: world.handoffTuning,
    // Evaluated at each call, so turning the harness off or changing its folder takes effect
    // without a restart. Null means that there is no script to run.
    handoffScript: () =>
      harness.enabled && harness.dir !== null ? path.join(harness.dir, 'scripts', 'experience.py') : null,
    // Codex and Gemini get their tools through `withTools`, while Claude gets the options as they
    // are plus its share of the machine. With two live agents, the share is computed for three. An
    // unknown provider is refused and never falls through to Claude.
    startChild: (options, provider, key, appTools): AgentHandle => {
      // The person may have deleted the assistant's folder. Nothing else creates it again.
      if (options.cwd === zunDir) mkdirSync(zunDir, { recursive: true })
      if (provider === 'codex') return startCodex(withTools(options, key, appTools))
      if (provider === 'gemini') return startGemini(withTools(options, key, appTools), key)
      if (provider !== 'claude') throw new ProviderRefusal(PROVIDER_COPY.notYet)
      // The agents share the machine's capacity. The new one is not counted in `liveChildren` yet.
      return claude.startChild({ ...options, agentCap: agentShare(sessions.liveChildren + 1) })
    },
    childExtras: tools.childExtras,
    appToolsNow: tools.appToolsNow,
    offersNow: tools.offersNow,
    childEnded: tools.childEnded,
    codeModeBlocked: claude.codeModeBlocked,
    toolSummary: toolSummary(ownTools),
    readSubagent: world.subagentMessages ?? readSubagent,
    readTodos: (providerSessionId) => readTodoDir(userConfigDir, providerSessionId),
    transcriptCodeMode: (providerSessionId) => transcriptCodeMode(userConfigDir, providerSessionId),
  })

  return {
    sessions,
    methods: [
      ...methods,
      settings.methods,
      asideMethods({ sessions, briefs: jobs.briefs, sides: jobs.sides }),
    ],
    // `cardShown` is put off to a microtask, so the code that sent the event finishes its current
    // step first. Calling it directly would run it before the waiting has begun.
    onEvent(event) {
      if (event.type === 'approval.decided' && event.approval.late) sessions.makeLateCall(event.approval)
      // The permission check starts to wait for the answer right after this event.
      if (event.type === 'approval.requested') queueMicrotask(() => sessions.cardShown())
    },
    // One session that works alone is enough.
    workingAlone: () => sessions.sessions.some((session) => session.workingAlone),
    // Asked at the start and not at creation, so it reflects the state at that moment.
    start: () => sessions.start({ watchedOnly: needs.isNewCopy() }),
    async stop(): Promise<void> {
      // `Promise.all` fails as soon as one of the two fails, without waiting for the other. The
      // `finally` stops the load measuring in either case, and the error still reaches the caller.
      try {
        await Promise.all([sessions.stop(), jobs.endPrograms()])
      } finally {
        // Comes last because `sessions` may read the memory through `machine` until it has
        // stopped.
        machine.stop()
      }
    },
  } satisfies Area & { sessions: SessionManager }
}
