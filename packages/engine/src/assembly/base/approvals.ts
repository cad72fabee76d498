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
  /** If missing, agents have no tools for secrets. */
  vault?: VaultGate
  decideInRoom?: DecideInRoom
}

export interface Approvals {
  permissionCheck(conversation: CheckedConversation): PermissionCheck
}

/** Connects the permission check and the approval cards with the rest of the engine. */
export const createApprovals = (
  core: Core,
  { stores, contributions, vault, decideInRoom }: ApprovalNeeds,
) => {
  const { emit } = core
  const { approvals, approvalSettings, secrets, ownTools, projects } = stores
  // Changes the existing record instead of copying it: the areas add their hooks to it later, after the assistant's
  // check was created.
  const checkDeps: PermissionDeps = Object.assign(contributions.permissionHooks, {
    approvals,
    approvalSettings,
    secrets,
    ownTools,
    vault,
    emit,
    isPmSeat: (key: string) => projects.isPmSeat(key),
    projectFolders: () => projects.list().map(({ dir }) => dir),
  })
  return {
    permissionCheck: (conversation) => new PermissionCheck(conversation, checkDeps),
    methods: [approvalMethods({ ...core, approvals, approvalSettings, vault, decideInRoom })],
    /** Closes the approval cards whose agents ended with the last engine. Call this before any new card is created. */
    closeCards() {
      for (const card of approvals.pending()) {
        const approval = !outlivesAgents(card) && approvals.closeOne(card.id, 'interrupted')
        if (approval) emit({ type: 'approval.decided', approval })
      }
    },
  } satisfies Area & Approvals & { closeCards(): void }
}
