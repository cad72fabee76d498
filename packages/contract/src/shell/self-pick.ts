import type { PickedElement } from '../browser'
import type { BrowserBounds } from './browser'
import type { Channels } from './channels'

/** Screenshots of the main window's own page, for accounts that may pick elements in it. */
export interface ShellSelfPick {
  allowed(): Promise<boolean>
  /** Fails with "forbidden" if `allowed` is false. */
  capture(rect: BrowserBounds): Promise<PickedElement['image']>
}

export const SELF_PICK_CHANNELS: Channels<ShellSelfPick> = {
  allowed: ['request', 'selfPick:allowed'],
  capture: ['request', 'selfPick:capture'],
}
