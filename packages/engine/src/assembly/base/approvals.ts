import { homedir } from 'node:os'
import {
  ApprovalSettings,
  ApprovalStore,
  approvalMethods,
  type CheckedConversation,
  PcPaths,
  PermissionCheck,
  SecretPaths,
  VaultHooks,
} from '../../approvals'
import type { EngineCore } from '../engine-core'
import type { Projects } from './projects'

export type Approvals = ReturnType<typeof createApprovals>

/** What agents may do unasked, and the person's word on everything else. */
export const createApprovals = (core: EngineCore, { projects }: { projects(): Projects }) => {
  const { db, clock, emit, world } = core
  const approvals = new ApprovalStore(db, clock)
  const approvalSettings = new ApprovalSettings(core.settings)
  const secrets = new SecretPaths(new PcPaths(homedir()), process.env)
  const vault = world.vault && new VaultHooks(world.vault, emit)
  const checkDeps = {
    approvals,
    approvalSettings,
    secrets,
    vault,
    emit,
    isPmSeat: (key: string) => projects().store.isPmSeat(key),
  }
  return {
    store: approvals,
    settings: approvalSettings,
    secrets,
    permissionCheck: (conversation: CheckedConversation) => new PermissionCheck(conversation, checkDeps),
    methods: [approvalMethods({ ...core, approvals, approvalSettings, vault })],
  }
}
