import type { ApprovalStore } from '../approvals'
import type { Area } from '../area'
import type { CopiedData } from '../copied-data'
import type { Core } from '../core'
import type { ProjectStore } from '../projects'
import type { MainPc } from '../remote'
import type { SessionManager } from '../sessions'
import type { GhApi, GithubRemotes } from '../setup'
import { CoordinatorService } from './coordinator-service'
import { MainPcMemo } from './pm/main-pc-memo'
import { PmService } from './pm/pm-service'
import { COORDINATOR_SERVER, type ComputerWork, coordinatorMcpFor } from './tools'

interface CoordinatorNeeds {
  sessions: SessionManager
  projects: ProjectStore
  approvals: ApprovalStore
  gh: Pick<GhApi, 'pmSignals'>
  remotes: Pick<GithubRemotes, 'lastKnown'>
  copiedData: Pick<CopiedData, 'whenAnswered'>
  pmWakes: boolean
  /** What the cloud reports about the person's main PC; null while it is unknown. */
  mainPc(): MainPc | null
  /** Undefined if there is no team network. */
  remoteWork?(): ComputerWork | undefined
  /** Called when a conversation becomes a project manager's seat, or stops being one. */
  seatsChanged?(): void
}

/** Conversations that delegate work to others, and those among them that manage a project. */
export const coordinatorArea = (core: Core, needs: CoordinatorNeeds) => {
  const { projects, gh, remotes } = needs
  const mainPcMemo = new MainPcMemo(core.settings, needs.mainPc)
  const coordinator = new CoordinatorService({
    ...core,
    ...needs,
    isSeat: (key): boolean => pm.seats.wakesAsPm(key),
  })
  const pm = new PmService({
    ...core,
    ...needs,
    coordinator,
    wakesByClock: needs.pmWakes,
    signals: (folder) => gh.pmSignals(folder),
    /** Whether the project's manager runs on another PC. */
    elsewhere(projectId) {
      const dir = projects.get(projectId)?.dir
      return dir !== undefined && mainPcMemo.elsewhere(dir, remotes.lastKnown(dir))
    },
  })

  return {
    pm,
    toolServers: [
      {
        ...COORDINATOR_SERVER,
        available: (kind) => kind === 'project',
        offeredTo: (conversation) => coordinator.isCoordinator(conversation),
        server: ({ key }) => coordinatorMcpFor(coordinator, key, needs.remoteWork?.(), pm.questions),
      },
    ],
    sessionHooks: {
      turnEnded: (conversation, end) => coordinator.turnEnded(conversation, end),
      backgroundReported: (conversation, end) => coordinator.turnEnded(conversation, end),
      threadsBusy: (key) => coordinator.busy(key),
      handedOver: (from, to) => pm.seats.handedOver(from, to),
      sessionRemoving(key) {
        pm.sessionRemoving(key)
        coordinator.sessionRemoving(key)
      },
      sessionRemoved: (key) => pm.seats.sessionRemoved(key),
      projectRemoving(id) {
        pm.projectRemoving(id)
        coordinator.projectRemoving(id)
      },
      /** Called only if the removal of the project has failed. */
      projectKept(id) {
        pm.seats.projectKept(id)
        coordinator.projectKept(id)
      },
    },
    onEvent(event) {
      if (event.type === 'approval.decided') pm.questions.decided(event.approval)
      if (event.type === 'auth.changed' && !event.status.signedIn) mainPcMemo.forget()
    },
    /** Must be called right before the conversations start, and `start` right after. */
    beforeResume: () => coordinator.beforeResume(),
    start() {
      needs.copiedData.whenAnswered((answer) => {
        if (answer === 'no') {
          coordinator.dropReports()
          pm.switchOff()
        }
        coordinator.afterResume()
        pm.start()
      })
    },
    stop: () => pm.stop(),
  } satisfies Area & { pm: PmService; beforeResume(): void }
}
