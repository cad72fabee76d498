import { appsCell } from '../apps/entry'
import { automationsCell } from '../checks/entry'
import { decisionsCell } from '../decisions/entry'
import { dispatchCell } from '../dispatch/entry'
import { meetingCell } from '../meetings/entry'
import { officeCell } from '../office/entry'
import type { ScreenCell } from '../routes/screen-cell'
import { vaultCell } from '../vault/entry'

/** The screens that the sidebar leads to, in its order. */
export const SCREEN_CELLS: readonly ScreenCell[] = [
  officeCell,
  decisionsCell,
  meetingCell,
  appsCell,
  dispatchCell,
  automationsCell,
  vaultCell,
]
