import {
  approvalMethods,
  type CheckedConversation,
  type DecideInRoom,
  outlivesAgents,
  PermissionCheck,
  type PermissionDeps,
  type VaultGate,
} from '../../approvals'
import type { Area, PermissionHooks } from '../../area'
import type { Core } from '../../core'
import type { Contributions } from '../contributions'
import type { BaseNeeds } from './base-needs'

interface ApprovalNeeds extends BaseNeeds {
  contributions: Pick<Contributions, 'permissionHooks'>
  /** Without it agents have no tools for secrets. */
  vault?: VaultGate
  decideInRoom?: DecideInRoom
}

export interface Approvals {
  permissionCheck(conversation: CheckedConversation): PermissionCheck
}

/** What agents may do unasked, and the person's decision on everything else. */
export const createApprovals = (
  core: Core,
  { stores, contributions, vault, decideInRoom }: ApprovalNeeds,
) => {
  const { emit } = core
  const { approvals, approvalSettings, secrets, projects } = stores
  const hooks = contributions.permissionHooks
  const checkDeps: PermissionDeps & Record<keyof PermissionHooks, unknown> = {
    approvals,
    approvalSettings,
    secrets,
    vault,
    emit,
    isPmSeat: (key) => projects.isPmSeat(key),
    // Getters, since the assistant's check is made before the hooks are collected.
    get browser() {
      return hooks.browser
    },
    get desktopTargets() {
      return hooks.desktopTargets
    },
    get automation() {
      return hooks.automation
    },
    get describeSchedule() {
      return hooks.describeSchedule
    },
    get mailCardBody() {
      return hooks.mailCardBody
    },
    get terminalFolders() {
      return hooks.terminalFolders
    },
    get terminalHolder() {
      return hooks.terminalHolder
    },
    get toolEstimate() {
      return hooks.toolEstimate
    },
  }
  return {
    permissionCheck: (conversation) => new PermissionCheck(conversation, checkDeps),
    methods: [approvalMethods({ ...core, approvals, approvalSettings, vault, decideInRoom })],
    /** Those that agents of a killed engine have left, who wait for no answer. Call it before anyone asks anew. */
    closeCards() {
      for (const card of approvals.pending()) {
        const approval = !outlivesAgents(card) && approvals.closeOne(card.id, 'interrupted')
        if (approval) emit({ type: 'approval.decided', approval })
      }
    },
  } satisfies Area & Approvals & { closeCards(): void }
}
