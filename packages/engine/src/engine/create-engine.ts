/*
 * Wires the stores, agents, tool servers and sessions of the engine together over one database and
 * returns the handle that starts, calls and stops them. Several parts need each other, so those
 * built early receive functions that look up the later ones at the time of use. Calls go by name
 * through one merged table of handlers, and news goes out through the shared event hub. Starting
 * and stopping each keep a fixed order, with the database closed last.
 */
import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import path from 'node:path'
import type { EngineClient } from '@pelmoria/contract'
import { MachineLoad, ProgramNotes } from '../agents'
import {
  ApprovalSettings,
  ApprovalStore,
  approvalMethods,
  PcPaths,
  PermissionCheck,
  SecretPaths,
  VaultHooks,
} from '../approvals'
import { AppStore, appMethods, usedApps } from '../apps'
import { AttachmentStore, attachmentMethods } from '../attachments'
import { type Db, type HandlerTable, mergeHandlers } from '../core'
import { Glance, glanceMethods } from '../glance'
import { NetworkDaemon, networkMethods } from '../network'
import { reapStubOrphans } from '../process'
import { addProject, type ProjectDeps, ProjectStore, projectMethods } from '../projects'
import { createAddedServers } from './added-servers'
import { createAgentJobs } from './agent-jobs'
import { appServers } from './app-servers'
import { appViewMethods } from './app-view-methods'
import { ClaudeAgents } from './claude-agents'
import { codexAgents } from './codex-agents'
import { conversationSettings } from './conversation-settings'
import { createConversations } from './conversations'
import { openDataFolder } from './data-folder'
import { devServerMethods } from './dev-servers'
import type { Engine, EngineDeps } from './engine'
import { engineCore } from './engine-core'
import { type EngineWorld, engineWorld } from './engine-world'
import { geminiAgents } from './gemini-agents'
import { createLogins } from './logins'
import { createProviders } from './providers'
import { runSteps } from './run-steps'
import { sessionControlMethods } from './session-control-methods'
import { assistantMethods, sessionMethods } from './session-methods'
import { createTeamGate } from './team-gate'
import { createToolGateway } from './tool-gateway'
import { createToolServers } from './tool-servers'
import { createUpkeep } from './upkeep'

/** Builds the whole back end on a data folder. It begins to work with `start`. */
export const createEngine = ({ dataDir, pcId, deps }: EngineDeps): Engine => {
  // The database is opened outside the `try`, since there is nothing to close when the opening
  // itself fails.
  const db = openDataFolder(dataDir)
  try {
    return assemble(db, dataDir, pcId, engineWorld(deps))
  } catch (error) {
    // A failed assembly returns no engine, so nobody could call `stop`; the database has to be
    // closed here.
    db.close()
    throw error
  }
}

/**
 * The order of the constants matters. A function may name one that is declared further down, such
 * as `sessions`, `upkeep` or `projectDeps`, but calling it before that line has run throws a
 * ReferenceError. A new part that calls such a function in its constructor would break the
 * assembly.
 */
const assemble = (db: Db, dataDir: string, pcId: string, world: EngineWorld): Engine => {
  mkdirSync(world.zunDir, { recursive: true })
  const { core, events } = engineCore(db, world.clock)
  const { clock, emit, log } = core

  const network = new NetworkDaemon(world.network)
  const teamGate = createTeamGate(network)
  const approvals = new ApprovalStore(db, clock)
  // `sessions` does not exist yet at this point, so the glance gets functions and must not use
  // them before the assembly is done.
  const glance = new Glance({
    pending: () => approvals.pendingAsked(),
    placeOf: (key) => sessions.placeOf(key),
    working: () => sessions.working(),
    emit,
    waiting: world.waiting,
  })
  events.onEvent(glance.onEvent)
  const attachments = new AttachmentStore(path.join(dataDir, 'attachments'), clock)
  attachments.sweepUploads()
  const approvalSettings = new ApprovalSettings(core.settings)
  const secrets = new SecretPaths(new PcPaths(homedir()), process.env)
  // Without a vault in the world this stays undefined, and the permission checks and approval
  // methods below are handed that undefined value.
  const vault = world.vault && new VaultHooks(world.vault, emit)
  const projects = new ProjectStore(db, clock)
  const machine = new MachineLoad(clock)
  const claude = new ClaudeAgents(
    clock,
    new ProgramNotes(path.join(dataDir, 'agents')),
    world.claudePath,
    () => upkeep.harness.claudeVersion,
  )
  const logins = createLogins({
    core,
    world,
    dataDir,
    // Handed over as a function because the search for the program waits for its first use; a
    // plain value would search now, and a failed search would stop the whole engine from being
    // built.
    claudePath: () => claude.path(),
    sessions: () => sessions,
  })
  events.onEvent(logins.onEvent)
  const jobs = createAgentJobs({
    core,
    world,
    dataDir,
    claudePath: () => claude.path(),
    accounts: logins.accounts,
    projects,
    sessions: () => sessions,
  })
  events.onEvent(jobs.onEvent)
  const upkeep = createUpkeep({
    core,
    world,
    dataDir,
    projects,
    accounts: logins.accounts,
    approvalSettings,
    secrets,
    claudePath: () => claude.path(),
  })
  const providers = createProviders({
    core,
    world,
    dataDir,
    teamGate,
    keychain: upkeep.geminiKeychain,
    // Read anew whenever the Gemini launch is chosen, so a change of the approval mode counts
    // without building the providers again.
    actsUnasked: () => approvalSettings.mode() === 'all',
  })

  const apps = new AppStore({
    ...core,
    used: () =>
      usedApps({ db, dataDir, folders: [world.zunDir], meetingsDir: path.join(dataDir, 'meetings') }),
    // A change to the apps goes out as two events, the first with the new list and the second as a
    // bare signal about the checks.
    changed: (apps) => {
      emit({ type: 'apps.changed', apps })
      emit({ type: 'checks.changed' })
    },
  })
  const tools = createToolServers({
    core,
    world,
    apps,
    harness: upkeep.childOptions,
    servers: appServers({ addProject: (dir, name) => addProject(projectDeps, dir, name) }),
  })
  // Gateway and sessions need each other: the sessions are given the gateway below, and the
  // gateway finds a session by its key only when it is asked.
  const gateway = createToolGateway({
    core,
    session: (key) => sessions.get(key),
    // Each server is wrapped in a function that already holds its session, so it is made on demand
    // and for that conversation alone.
    servers: (session) =>
      tools.appServersFor(session).map(({ name, server }) => ({ name, server: () => server(session) })),
  })

  const settings = conversationSettings({ core, world })
  const sessions = createConversations({
    core,
    world,
    pcId,
    autoHide: settings.autoHide,
    handoffAuto: settings.handoffAuto,
    harness: upkeep.harness,
    approvals,
    attachments,
    accounts: logins.accounts,
    restoreDisplay: logins.restoreDisplay,
    projects,
    memory: () => machine.readMemory(),
    ...jobs.forSessions,
    codeModeBlocked: () => claude.codeModeBlocked(),
    startClaude: world.startChild ?? claude.startChild,
    startCodex: codexAgents({ ...world, teamGate }),
    startGemini: geminiAgents({ core, world, status: providers.status, teamGate }),
    // Every conversation gets its own check, while the approvals, the settings and the secret
    // paths behind it are shared.
    permissionCheck: (conversation) =>
      new PermissionCheck(conversation, {
        approvals,
        approvalSettings,
        secrets,
        vault,
        emit,
        // The session is looked up by key at the moment of the tool call, so the refusal goes by
        // the state it is in then.
        handoffRefusal: (key, tool, input) => sessions.existing(key).refuseInHandoff(tool, input, secrets),
      }),
    childExtras: tools.childExtras,
    gateway,
  })
  // One object serves the project methods, the tool server's `addProject` and the upkeep methods,
  // so a project is added in the same way from each of them.
  const projectDeps: ProjectDeps = {
    ...core,
    projects,
    conversations: sessions,
    zunDir: world.zunDir,
    toolAvailable: (tool) => tools.toolAvailable(tool, 'project'),
    remoteOf: upkeep.remoteOf,
    buildGraph: (id, folder) => upkeep.harness.graphs.buildGraph(id, folder),
  }
  const addedServers = createAddedServers({
    core,
    world,
    projects,
    accounts: logins.accounts,
    assistant: sessions.zun,
    claudePath: () => claude.path(),
  })

  const methods = mergeHandlers(
    sessionMethods({ sessions, projects, approvals, attachments, providers: providers.status }),
    sessionControlMethods(sessions),
    settings.methods,
    assistantMethods({ sessions, approvals, attachments }),
    jobs.methods(),
    attachmentMethods(attachments),
    appViewMethods(sessions),
    logins.methods,
    providers.methods,
    approvalMethods({ approvals, approvalSettings, vault, emit, log }),
    projectMethods(projectDeps),
    upkeep.methods({ ...providers, addProject: (dir) => addProject(projectDeps, dir) }),
    appMethods(apps),
    addedServers.methods,
    glanceMethods(glance),
    networkMethods(network),
    devServerMethods(),
  )

  return {
    call: callWith(methods),
    onEvent: events.onEvent,
    // True as soon as one session works alone; with no sessions it is false.
    workingAlone: () => sessions.sessions.some((session) => session.workingAlone),

    async start() {
      log('engine.start', null, { pcId })
      reapStubOrphans((n) => log('process.orphans.reaped', null, { n })).catch(() => {}) // only its report failed
      // With a `startChild` from outside, the engine neither prepares the Claude program nor asks
      // for its version.
      if (!world.startChild) {
        claude.start() // first, since it ends what a killed engine has left at work
        upkeep.readClaudeVersion()
      }
      // Codex and Gemini agents get our tools through the gateway, so it is awaited before the
      // sessions start and may need it.
      await gateway.start()
      sessions.start()
      if (world.harnessKeepCurrent) {
        events.onEvent(upkeep.auto.onEvent)
        upkeep.auto.start()
      }
    },

    // The order follows who uses whom. Sessions and jobs end together before the gateway and the
    // agents' side that serve them. The closing log line must come before the database closes,
    // since `log` silently drops what arrives after that.
    stop: () =>
      runSteps([
        () => logins.stop(),
        () => addedServers.stop(),
        () => upkeep.stop(),
        () => network.stop(),
        () => Promise.all([sessions.stop(), jobs.stop()]),
        () => gateway.stop(),
        () => claude.stop(),
        () => providers.status.stop(),
        () => machine.stop(),
        () => log('engine.stop', null, {}),
        () => events.close(),
        () => db.close(),
      ]),
  }
}

/** Names and params may come from any page or phone: each handler looks at what it gets. */
const callWith = (methods: HandlerTable): EngineClient['call'] =>
  async function call(method, params) {
    // An unknown name throws inside an async function, so the caller gets a rejected promise and
    // not a direct exception; errors from a handler arrive in the same way.
    const handler = methods.get(method)
    if (!handler) throw new Error(`unknown method: ${String(method)}`)
    // The table mixes handlers with different params, so the casts only satisfy the compiler and
    // convert nothing at run time.
    return handler(params as never) as never
  }
