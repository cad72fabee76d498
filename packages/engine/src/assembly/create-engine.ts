import { mkdirSync } from 'node:fs'
import path from 'node:path'
import type { DecideInRoom } from '../approvals'
import { appsArea } from '../apps/area'
import { attachmentsArea } from '../attachments/area'
import { browserArea } from '../browser/area'
import { businessCardsArea } from '../business-cards/area'
import { checksArea } from '../checks/area'
import type { ComputerWork } from '../coordinator'
import { coordinatorArea } from '../coordinator/area'
import { CopiedData } from '../copied-data'
import { type Core, createCore, EventHub, wakeDrive } from '../core'
import { decisionsArea } from '../decisions/area'
import { designArea } from '../design/area'
import { desktopArea } from '../desktop/area'
import { devServersArea } from '../dev-servers/area'
import { dispatchArea } from '../dispatch/area'
import { glanceArea } from '../glance/area'
import { googleArea, mailboxArea } from '../google/area'
import type { ImageService } from '../image'
import { imageArea } from '../image/area'
import { chatMediaArea } from '../image/chat-media-area'
import { localImageArea } from '../image/local-image-area'
import { otherPcsArea } from '../image/other-pcs-area'
import { videoToolsArea } from '../image/video-tools-area'
import { MailStore } from '../mail-autopilot'
import { mailArea } from '../mail-autopilot/area'
import { meetingsArea } from '../meeting/area'
import { modsArea } from '../mods/area'
import { deliveryArea, networkArea } from '../network/area'
import { officeArea } from '../office/area'
import { reapStubOrphans } from '../process'
import { remoteArea } from '../remote/area'
import { remoteWorkArea } from '../remote-work/area'
import { roomsArea } from '../rooms/area'
import type { SessionManager } from '../sessions'
import { skillsArea } from '../skills/area'
import { slidesArea } from '../slides/area'
import { taxArea } from '../tax/area'
import { terminalArea } from '../terminal/area'
import type { TimelineService } from '../timeline'
import { timelineArea } from '../timeline/area'
import { vaultArea } from '../vault/area'
import { workFilesArea } from '../work-files/area'
import type { AnswersEveryMethod } from './answered-methods'
import { createAccounts } from './base/accounts'
import { createAddedServers } from './base/added-servers'
import { createAgentJobs } from './base/agent-jobs'
import { createApprovals } from './base/approvals'
import { createClaude } from './base/claude'
import { createConversations } from './base/conversations'
import { createProjects } from './base/projects'
import { createProviders } from './base/providers'
import { createSetup } from './base/setup'
import { createStores } from './base/stores'
import { createToolServers } from './base/tool-servers'
import { createUpkeep } from './base/upkeep'
import { Contributions } from './contributions'
import { openDataFolder } from './data-folder'
import type { Engine, EngineDeps } from './engine'
import { type EngineWorld, engineWorld } from './engine-world'
import { folderGate } from './folder-gate'
import { runAreas } from './run-areas'

/** Creates the whole back end for a data folder. It does nothing until `start` is called. */
export const createEngine = ({ dataDir, pcId, deps }: EngineDeps): Engine => {
  const db = openDataFolder(dataDir)
  try {
    const world = engineWorld(deps)
    mkdirSync(world.zunDir, { recursive: true })
    const events = new EventHub()
    return assemble(createCore({ db, dataDir, pcId, clock: world.clock, emit: events.emit }), world, events)
  } catch (error) {
    db.close()
    throw error
  }
}

/** To add an area, create it here, add it to `areas`, and add its `start` and `stop` to the two lists. */
const assemble = (core: Core, world: EngineWorld, events: EventHub): Engine => {
  /** For areas that are created before the conversations. Do not call this before the engine is complete. */
  const getSessions = (): SessionManager => sessions
  const relink = (): void => rooms.relinkGithub()

  // Stores, and areas that do not use conversations.
  const stores = createStores(core, world)
  const contributions = new Contributions(stores.ownTools)
  const vault = vaultArea(core, {
    deps: world.vault,
    approvals: stores.approvals,
    secrets: stores.secrets,
    forgetProviders: (): void => providers.status.forget(),
  })
  const remote = remoteArea(core, { remoteHost: world.remoteHost, githubOAuth: world.githubOAuth, relink })
  const network = networkArea(core, world.network)
  const attachments = attachmentsArea(core)
  const meetingsDir = world.meetingsDir ?? path.join(core.dataDir, 'meetings')
  const apps = appsArea(core, {
    zunDir: world.zunDir,
    meetingsDir,
    imageKeys: world.imageKeys,
    downloadMeetingModels: (): unknown => meetings.downloadModels(),
  })
  const tax = taxArea(core, { apps: apps.store })
  const google = googleArea(core, { world, secrets: stores.secrets })

  // Agents, their tools, and the conversations.
  const { teamGate } = network
  const claude = createClaude(core, { world, stores })
  const providers = createProviders(core, { world, stores, teamGate, vault })
  const approvals = createApprovals(core, {
    world,
    stores,
    contributions,
    vault: vault.gate,
    decideInRoom: (...decision): ReturnType<DecideInRoom> => rooms.decide(...decision),
  })
  const tools = createToolServers(core, { world, stores, contributions, getSessions, apps: apps.store })
  const jobs = createAgentJobs(core, { world, stores, claude, getSessions })
  const conversations = createConversations(core, {
    world,
    stores,
    contributions,
    approvals,
    attachments: attachments.store,
    claude,
    jobs,
    providers,
    teamGate,
    tools,
    vault: vault.store,
    isNewCopy: (): boolean => copiedData.isNew,
  })
  const { sessions } = conversations
  const copiedData = new CopiedData({
    ...core,
    machineId: world.machineId,
    approvals: stores.approvals,
    assistant: sessions.zun,
    leaveMailTo: (otherPc) => new MailStore(core.db, core.clock).leaveAccountsTo(otherPc),
  })

  // Areas that use conversations.
  const glance = glanceArea(core, { approvals: stores.approvals, sessions, waiting: world.waiting })
  const coordinator = coordinatorArea(core, {
    ...stores,
    sessions,
    copiedData,
    pmWakes: world.pmWakes,
    remoteWork: (): ComputerWork | undefined => remoteWork.service,
    seatsChanged: (): void => delivery.refresh(),
    mainPc: () => world.remoteHost?.mainPc() ?? null,
  })
  const { pm } = coordinator
  const decisions = decisionsArea(core, {
    ...stores,
    sessions,
    pm,
    nudge: world.nudge,
  })
  const { daemon } = network
  const account = () => world.remoteHost?.authStatus().userId ?? null
  const office = officeArea(core, { ...stores, sessions, daemon })
  const delivery = deliveryArea(core, {
    daemon,
    sessions: () => sessions.sessions,
    hidden: ({ projectId }) => office.hides(projectId),
    excluded: ({ key }) => pm.seats.seatProject(key) !== null,
    account,
  })
  const remoteWork = remoteWorkArea(core, {
    daemon,
    sessions,
    approvals: stores.approvals,
    projects: () => stores.projects.list(),
    account,
    pcName: () => world.remoteHost?.pc().name ?? null,
  })
  const dispatch = dispatchArea(core, {
    daemon,
    apps: apps.store,
    approvals: stores.approvals,
    assistant: sessions.zun,
  })
  const browser = browserArea({ browser: world.browser, sessions })
  const desktop = desktopArea(core, { desktop: world.desktop, sessions })
  const accounts = createAccounts(core, { world, stores, claude, sessions })
  const projects = createProjects(core, { world, stores, tools, sessions, pm, decisions: decisions.box })
  const upkeep = createUpkeep(core, { world, stores, claude, providers })
  const setup = createSetup(core, { world, stores, claude, addProject: projects.addProject, relink })
  const addedServers = createAddedServers(core, { world, stores, claude, sessions })
  const rooms = roomsArea(core, { ...stores, sessions, github: remote.github, roomServer: world.roomServer })
  const meetings = meetingsArea(core, {
    ...stores,
    world,
    meetingsDir,
    apps: apps.store,
    askCopilot: jobs.askCopilot,
  })
  const businessCards = businessCardsArea(core, { world, readCard: jobs.readCard })
  const videoTools = videoToolsArea(core, { world, notes: claude.notes })
  const chatMedia = chatMediaArea(sessions)
  const localImages = localImageArea(core, world)
  const otherPcs = otherPcsArea(core, {
    server: world.pcJobs,
    pcName: () => world.remoteHost?.pc().name,
    images: (): Promise<ImageService> => images.service(),
    localDownload: (model) => localImages.images.missingBytes(model),
  })
  const images = imageArea(core, {
    ...otherPcs.sender,
    world,
    approvals: stores.approvals,
    apps: apps.store,
    sessions,
    ffmpeg: () => videoTools.ffmpeg.current(),
    blender: () => videoTools.blender.current(),
    localModels: () => localImages.images.adapters(),
    timelines: (): Promise<TimelineService> => timelines.service(),
    roomServer: world.roomServer,
  })
  const timelines = timelineArea(core, {
    sessions,
    ffmpeg: () => videoTools.ffmpeg.current(),
    images: images.service,
  })
  const devServers = devServersArea()
  const design = designArea(core, { sessions })
  const slides = slidesArea(core, {
    sessions,
    apps: apps.store,
    attachments: attachments.store,
    watchDesignSystem: design.watchDesignSystem,
    slidesWatch: world.slidesWatch,
  })
  const terminal = terminalArea(core, { sessions, spawnPty: world.spawnPty })
  const workFiles = workFilesArea(core, { sessions })
  const checks = checksArea(core, {
    approvals: stores.approvals,
    projects: stores.projects,
    apps: apps.store,
    sessions,
    copiedData,
    zunDir: world.zunDir,
    checks: world.checks,
    gitRun: world.gitRun,
    notify: world.notify,
    tax: tax.ledgerYear,
  })
  const mods = modsArea(core, {
    ...stores,
    sessions,
    home: world.home,
    zunDir: world.zunDir,
    userConfigDir: world.userConfigDir,
    gitState: checks.gitState,
    usageOf: accounts.usageOf,
    watchDesignSystem: design.watchDesignSystem,
  })
  const skills = skillsArea({
    sessions,
    harness: stores.harness,
    apps: apps.store,
    userConfigDir: world.userConfigDir,
    commandsOf: mods.reservedCommands,
  })
  const mail = mailArea(core, {
    google: google.store,
    reader: jobs.readMail,
    approvals: stores.approvals,
    assistant: sessions.zun,
    copiedData,
    pollMs: world.mailPollMs,
  })
  const mailbox = mailboxArea(core, {
    google: google.store,
    attachments: attachments.store,
    autopilotDraft: (accountId, draftId) => mail.service.holdsDraft(accountId, draftId),
  })

  const areas = {
    vault,
    network,
    remote,
    attachments,
    apps,
    tax,
    google,
    claude,
    providers,
    approvals,
    tools,
    jobs,
    conversations,
    glance,
    coordinator,
    decisions,
    office,
    delivery,
    remoteWork,
    dispatch,
    browser,
    desktop,
    accounts,
    projects,
    upkeep,
    setup,
    addedServers,
    rooms,
    meetings,
    businessCards,
    videoTools,
    chatMedia,
    otherPcs,
    images,
    localImages,
    timelines,
    devServers,
    slides, // before the design area, which rewrites "/design" messages
    design,
    terminal,
    workFiles,
    checks,
    mods,
    skills,
    mail,
    mailbox,
  }

  const engine = runAreas(core, {
    events,
    contributions,
    areas: areas satisfies AnswersEveryMethod<typeof areas>,
    before: folderGate(sessions),
    start: [
      // Close the old cards before the first asynchronous step: the window is already open, and new cards must stay.
      images.closeCards,
      approvals.closeCards,
      checks.closeLeftovers,
      () => copiedData.start(),
      () => reapOrphans(core),
      claude.start, // ends the programs of a killed engine before new ones start
      vault.start,
      tools.start,
      coordinator.beforeResume,
      // The following steps read the projects' folders, so wait until their drives are awake.
      () => Promise.all(stores.projects.list().map(({ dir }) => wakeDrive(dir))),
      conversations.start,
      coordinator.start,
      decisions.start,
      delivery.start,
      remoteWork.start, // after the conversations have resumed, since it reports the work that could not resume
      dispatch.start,
      meetings.start,
      checks.prepare,
      checks.start,
      rooms.start,
      mail.start,
      otherPcs.start,
      images.start,
      upkeep.start,
    ],
    stop: [
      mail.stop, // before Google and the mail reader: their stop would look like a failure
      coordinator.stop,
      decisions.stop,
      office.stop,
      accounts.stop,
      terminal.stop,
      workFiles.stop,
      checks.stop,
      mods.stop,
      rooms.stop,
      meetings.stop,
      otherPcs.stop, // before the image service, which also works for other PCs
      timelines.stop, // before the images, whose threads render the timelines' text
      images.stop, // before the programs that image runs use
      videoTools.stop,
      localImages.stop,
      upkeep.stop,
      jobs.stop,
      delivery.stop,
      remoteWork.stop,
      dispatch.stop,
      google.stop,
      network.stop,
      remote.stop,
      addedServers.stop,
      slides.stop, // before the design area, since slides may start its file watcher
      design.stop,
      providers.stop,
      claude.stop,
      () => stores.programs.stop(),
      // These come last, since any area above may use a conversation while it stops.
      conversations.stop,
      // after the conversations: stopping them also ends the runs of the Claude program that read business cards
      businessCards.stop,
      vault.stop, // after the agents, which would otherwise continue with the result of a stopped run
      tools.stop,
    ],
  })
  return {
    ...engine,
    ...vault.browser,
    /** Called first when the application stops: a system shutdown may not wait for anything else. */
    flush() {
      sessions.expectEnd()
      meetings.flush()
    },
    copyId: copiedData.copyId,
    gateway: tools.gateway,
    vaultCapture: vault.capture,
  }
}

/**
 * Kills fake image workers, which tests use, if an earlier run has left any. Runs in the background and ignores errors.
 */
const reapOrphans = ({ log }: Core): void => {
  reapStubOrphans((n) => log('process.orphans.reaped', null, { n })).catch(() => {})
}
