import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import type { EngineClient } from '@pelmoria/contract'
import { MachineLoad } from '../agents'
import {
  ApprovalSettings,
  ApprovalStore,
  approvalMethods,
  PcPaths,
  PermissionCheck,
  SecretPaths,
} from '../approvals'
import { type Db, type HandlerTable, mergeHandlers } from '../core'
import { reapStubOrphans } from '../process'
import { addProject, type ProjectDeps, ProjectStore, projectMethods } from '../projects'
import { ClaudeAgents } from './claude-agents'
import { createConversations } from './conversations'
import { openDataFolder } from './data-folder'
import type { Engine, EngineDeps } from './engine'
import { engineCore } from './engine-core'
import { type EngineWorld, engineWorld } from './engine-world'
import { runSteps } from './run-steps'
import { assistantMethods, sessionMethods } from './session-methods'

/** Builds the whole back end on a data folder. It begins to work with `start`. */
export const createEngine = ({ dataDir, pcId, deps }: EngineDeps): Engine => {
  const db = openDataFolder(dataDir)
  try {
    return assemble(db, pcId, engineWorld(deps))
  } catch (error) {
    db.close()
    throw error
  }
}

const assemble = (db: Db, pcId: string, world: EngineWorld): Engine => {
  mkdirSync(world.zunDir, { recursive: true })
  const { core, events } = engineCore(db, world.clock)
  const { clock, emit, log } = core

  const approvals = new ApprovalStore(db, clock)
  const approvalSettings = new ApprovalSettings(core.settings)
  const secrets = new SecretPaths(new PcPaths(homedir()), process.env)
  const projects = new ProjectStore(db, clock)
  const machine = new MachineLoad(clock)
  const claude = new ClaudeAgents(clock, world.claudePath)

  const sessions = createConversations({
    core,
    world,
    pcId,
    approvals,
    projects,
    memory: () => machine.readMemory(),
    startClaude: world.startChild ?? claude.startChild,
    permissionCheck: (conversation) =>
      new PermissionCheck(conversation, { approvals, approvalSettings, secrets, emit }),
    addProject: (dir, name) => addProject(projectDeps, dir, name),
  })
  const projectDeps: ProjectDeps = { projects, conversations: sessions, emit, log }

  const methods = mergeHandlers(
    sessionMethods({ sessions, projects, approvals }),
    assistantMethods({ sessions, approvals }),
    approvalMethods({ approvals, approvalSettings, emit, log }),
    projectMethods(projectDeps),
  )

  return {
    call: callWith(methods),
    onEvent: events.onEvent,
    workingAlone: () => sessions.sessions.some((session) => session.workingAlone),

    async start() {
      log('engine.start', null, { pcId })
      reapStubOrphans((n) => log('process.orphans.reaped', null, { n })).catch(() => {}) // only its report failed
      sessions.start()
      if (!world.startChild) claude.start()
    },

    stop: () =>
      runSteps([
        () => sessions.stop(),
        () => claude.stop(),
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
    const handler = methods.get(method)
    if (!handler) throw new Error(`unknown method: ${String(method)}`)
    return handler(params as never) as never
  }
