import type { Approval, CardDecision } from '../approvals'
import type { Channels } from './channels'

/** A waiting approval, and the conversation that it belongs to. */
export interface PopupCard {
  approval: Approval
  where: { project: string | null; title: string }
}

/** All that the page of the approval pop-up can do. No other page gets an answer. */
export interface ShellApprovalPopup {
  cards(): Promise<PopupCard[]>
  decide(
    id: string,
    decision: CardDecision,
    updatedInput?: unknown,
  ): Promise<{ ok: boolean; message?: string }>
  /** Hands over what the person has begun on a card, so that it also stands in the card's conversation. */
  begin(id: string, value: unknown): void
  /** Drops the card and brings the main window to its conversation. */
  open(id: string): Promise<boolean>
  /** Drops all cards. Their approvals keep waiting in their conversations. */
  close(): Promise<null>
  /** The height in pixels that the page needs. */
  size(height: number): void
  /** Hears the whole list after every change; the answer stops it. */
  onCards(listener: (cards: PopupCard[]) => void): () => void
  /** In the main window: hears what `begin` hands over; the answer stops it. */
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
