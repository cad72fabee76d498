/*
 * Lists what the exchange of work between computers needs from the rest of the engine, cut down to
 * a few members of each service. Projects, account and PC name are functions, so each use reads
 * the current value.
 */
import type { ApprovalStore } from '../approvals'
import type { Core } from '../core'
import type { NetworkDaemon } from '../network'
import type { SessionManager } from '../sessions'

export interface RemoteWorkDeps extends Pick<Core, 'db' | 'writes' | 'clock' | 'emit' | 'log'> {
  daemon: Pick<NetworkDaemon, 'link' | 'ask' | 'directory'>
  sessions: Pick<SessionManager, 'get' | 'create' | 'zun'>
  approvals: Pick<ApprovalStore, 'create' | 'get' | 'decide' | 'waitFor'>
  /** The person's home folder. */
  home: string
  projects(): { id: string; name: string }[]
  /** The signed-in cloud account. */
  account(): string | null
  pcName(): string | null
}
