import { mkdirSync } from 'node:fs'
import { devServerMethods } from '../dev-servers'
import { reapStubOrphans } from '../process'
import { createApps } from './apps'
import { createAttachments } from './attachments'
import { createAddedServers } from './base/added-servers'
import { createApprovals } from './base/approvals'
import { createClaude } from './base/claude'
import { createConversations } from './base/conversations'
import { createLogins } from './base/logins'
import { createProjects } from './base/projects'
import { createProviders } from './base/providers'
import { createToolServers } from './base/tool-servers'
import { createUpkeep } from './base/upkeep'
import { openDataFolder } from './data-folder'
import type { Engine, EngineDeps } from './engine'
import { type EngineCore, engineCore } from './engine-core'
import { engineWorld } from './engine-world'
import { createGlance } from './glance'
import { createNetwork } from './network'
import { runAreas } from './run-areas'

/** Builds the whole back end on a data folder. It begins to work with `start`. */
export const createEngine = ({ dataDir, pcId, deps }: EngineDeps): Engine => {
  const db = openDataFolder(dataDir)
  try {
    const world = engineWorld(deps)
    mkdirSync(world.zunDir, { recursive: true })
    return assemble({ db, dataDir, pcId, world })
  } catch (error) {
    db.close()
    throw error
  }
}

/**
 * Each area gets the others that it needs, those that are made later in a function: nothing runs before all are there.
 * A further area is a line here and one in the list below.
 */
const assemble = (place: Pick<EngineCore, 'db' | 'dataDir' | 'pcId' | 'world'>): Engine => {
  const { core, events } = engineCore({ ...place, sessions: () => conversations.sessions })

  const network = createNetwork(core)
  const approvals = createApprovals(core, { projects: () => projects })
  const attachments = createAttachments(core)
  const apps = createApps(core)
  const claude = createClaude(core, { upkeep: () => upkeep })
  const logins = createLogins(core, { claude })
  const projects = createProjects(core, { tools: () => tools, upkeep: () => upkeep })
  const upkeep = createUpkeep(core, { approvals, claude, logins, projects, providers: () => providers })
  const providers = createProviders(core, { approvals, network, upkeep })
  const tools = createToolServers(core, { apps, projects, upkeep })
  const conversations = createConversations(core, {
    approvals,
    attachments,
    claude,
    logins,
    network,
    projects,
    providers,
    tools,
    upkeep,
  })
  const glance = createGlance(core, { approvals })
  const addedServers = createAddedServers(core, { claude, logins, projects })

  const engine = runAreas(core, events, [
    glance, // hears of a request before the pages do, so that the person's notice is there by then
    approvals,
    attachments,
    apps,
    projects,
    providers,
    claude, // before any agent, since it ends what a killed engine has left at work
    tools,
    conversations,
    network,
    upkeep,
    addedServers,
    logins,
    { methods: [devServerMethods()] },
    { start: () => endOrphans(core) },
  ])
  return { ...engine, workingAlone: conversations.workingAlone }
}

/** In the background; only its report can fail. */
const endOrphans = ({ log }: EngineCore): void => {
  reapStubOrphans((n) => log('process.orphans.reaped', null, { n })).catch(() => {})
}
