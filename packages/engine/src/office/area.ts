/*
 * Wires the office to the rest of the engine: local projects, sessions and approvals come in as
 * functions, and the team's rooms through a TeamReader on the daemon. The result offers the
 * office's methods, event handler and stop, plus hides for callers that must know whether a
 * project is hidden.
 */
import type { ApprovalStore } from '../approvals'
import type { Area } from '../area'
import type { Core } from '../core'
import type { NetworkDaemon } from '../network'
import type { ProjectStore } from '../projects'
import { machineName } from '../remote'
import type { SessionManager } from '../sessions'
import { officeMethods } from './methods'
import { OfficeService } from './office-service'
import { TeamReader } from './team-reader'

interface OfficeNeeds {
  projects: Pick<ProjectStore, 'list'>
  approvals: Pick<ApprovalStore, 'pending'>
  sessions: Pick<SessionManager, 'lists'>
  daemon: NetworkDaemon
}

/** Shows who works on what, on this PC and on the team's other computers. */
export const officeArea = (core: Core, { projects, approvals, sessions, daemon }: OfficeNeeds) => {
  const office = new OfficeService({
    ...core,
    local: {
      projects: () => projects.list(),
      sessions: (projectId) => sessions.lists.summaries(projectId),
      pending: (key) => approvals.pending(key),
    },
    team: new TeamReader(daemon),
    machine: machineName(),
  })
  // Both onEvent and stop are arrow properties, so they keep their instance when passed on bare;
  // hides is a method and needs the wrapper below.
  const area = { methods: [officeMethods(office)], onEvent: office.onEvent, stop: office.stop } satisfies Area
  return { ...area, hides: (projectId: string | null) => office.hides(projectId) }
}
