import type { Approval, CardDecision } from '../approvals'
import type { Channels } from './channels'

/** A pending approval, and its conversation. */
export interface PopupCard {
  approval: Approval
  where: { project: string | null; title: string }
}

/** The API of the approval pop-up's page. Calls from other pages are refused. */
export interface ShellApprovalPopup {
  cards(): Promise<PopupCard[]>
  decide(
    id: string,
    decision: CardDecision,
    updatedInput?: unknown,
  ): Promise<{ ok: boolean; message?: string }>
  /**
   * Passes on what the person has started to enter on a card, so that the same card in the conversation shows it too.
   */
  begin(id: string, value: unknown): void
  /** Removes the card and opens its conversation in the main window. */
  open(id: string): Promise<boolean>
  /** Removes all cards. Their approvals stay pending in their conversations. */
  close(): Promise<null>
  /** Reports the page's height in pixels. */
  size(height: number): void
  /** Calls the listener with the whole list after every change; returns the unsubscribe function. */
  onCards(listener: (cards: PopupCard[]) => void): () => void
  /** For the main window: receives what `begin` passes on; returns the unsubscribe function. */
  onBegun(listener: (id: string, value: unknown) => void): () => void
}

export const APPROVAL_POPUP_CHANNELS: Channels<ShellApprovalPopup> = {
  cards: ['request', 'approvalPopup:get'],
  decide: ['request', 'approvalPopup:decide'],
  begin: ['message', 'approvalPopup:begin'],
  open: ['request', 'approvalPopup:open'],
  close: ['request', 'approvalPopup:close'],
  size: ['message', 'approvalPopup:size'],
  onCards: ['push', 'approvalPopup:cards'],
  onBegun: ['push', 'approvalPopup:begun'],
}
