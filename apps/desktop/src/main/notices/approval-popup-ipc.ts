import { APPROVAL_POPUP_CHANNELS } from '@pelmoria/contract'
import { type Ipc, push, serve } from '../bridge/serve'
import type { AppWindow } from '../platform'
import type { ApprovalPopup } from './approval-popup'

const APPROVAL_ID = /^[\w:.-]{1,160}$/

const isId = (id: unknown): id is string => typeof id === 'string' && APPROVAL_ID.test(id)

/** Registers the channels of the pop-up's page. No other page may use them. */
export const registerApprovalPopupIpc = (
  ipc: Ipc,
  popup: ApprovalPopup,
  popupWin: () => AppWindow | null,
  mainWin: () => AppWindow | null,
): void =>
  serve(
    ipc,
    APPROVAL_POPUP_CHANNELS,
    { from: popupWin },
    {
      cards: { run: () => popup.cards(), refused: () => [] },
      decide: {
        run: (_, id, decision, updatedInput) =>
          isId(id) ? popup.decide(id, decision, updatedInput) : { ok: false },
        refused: () => ({ ok: false }),
      },
      begin: (_, id, value) => {
        if (isId(id)) push(mainWin(), APPROVAL_POPUP_CHANNELS, 'onBegun', id, value)
      },
      open: { run: (_, id) => isId(id) && popup.open(id), refused: () => false },
      close: {
        run: () => {
          popup.close()
          return null
        },
        refused: () => null,
      },
      size: (_, height) => popup.fit(height),
    },
  )
