import {
  approvalMethods,
  type CheckedConversation,
  type DecideInRoom,
  outlivesAgents,
  PermissionCheck,
  type PermissionDeps,
  type VaultGate,
} from '../../approvals'
import type { Area } from '../../area'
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
  const { approvals, approvalSettings, secrets, ownTools, projects } = stores
  // The areas add their hooks to this record later, when the assistant's check has been made already.
  const checkDeps: PermissionDeps = Object.assign(contributions.permissionHooks, {
    approvals,
    approvalSettings,
    secrets,
    ownTools,
    vault,
    emit,
    isPmSeat: (key: string) => projects.isPmSeat(key),
  })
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
