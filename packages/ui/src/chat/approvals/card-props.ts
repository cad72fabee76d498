import type { Approval, CardDecision, EngineClient, MailDraftEdit } from '@pelmoria/contract'

export type CardProps = {
  approval: Approval
  /** May return a promise. Until it settles, the card accepts no other answer. */
  onDecide: (decision: CardDecision, updatedInput?: unknown) => unknown
  /** The page runs in the desktop application on the PC whose agent asks. */
  atPc: boolean
  /** Stores what the person typed for a secret that the agent asks for. */
  onVaultAnswer?: (values: Record<string, string>) => Promise<unknown>
  /** With it, the card shows which fields of a requested secret the browser has filled in. */
  client?: EngineClient
  /** Saves an edited mail reply. Without it, the edit is sent as the card's decision. */
  onMailEdit?: (edit: MailDraftEdit) => Promise<unknown>
  /**
   * For places where a mail reply cannot be edited, such as the approval pop-up: the edit button opens the
   * conversation.
   */
  onMailOpen?: () => void
}
