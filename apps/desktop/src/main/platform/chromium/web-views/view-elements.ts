import { defineViews } from './define-views.js'
import type { Placement } from './surface'

export type ElementEvent =
  | { id: string; type: 'newwindow'; url: string; window: number; popup: boolean }
  | { id: string; type: 'close' }
  | { id: string; type: 'permission'; request: number; kind: string; url: string }

/**
 * The functions that `VIEW_ELEMENTS_JS` defines in our own page. They are called through `evaluate`, which awaits their
 * results.
 */
export interface ViewElements {
  /**
   * Resolves when the view's blank page has loaded; its address is "about:blank#" and the id. A pop-up has its own
   * page, which loads when the view is first shown.
   */
  create(id: string, partition: string, popup?: number): void
  show(id: string, placement: Placement): void
  focus(id: string): void
  focusIfFree(id: string): void
  reload(id: string): void
  remove(id: string): void
  /** Resolves with the next events, once there are any. */
  events(): ElementEvent[]
  decide(request: number, allow: boolean): void
  /** The id of the view that has the focus. */
  focused(): string | undefined
  /** Gives a view the focus for a key press. Returns false if the view did not get it. */
  lendFocus(id: string): boolean
  /** Ends `lendFocus`. Returns false if a key press has reached our page, which ignores it, instead of the view. */
  takeFocusBack(): boolean
}

export const ELEMENTS = 'pelmoriaViews'

/** How long the person must not have typed before a key is sent, and how long to wait for that. */
export const QUIET_MS = 1500
export const QUIET_WITHIN_MS = 10_000

/** If a view is hidden within this time after it took the focus from a field, the field gets the focus back. */
const LATE_FOCUS_MS = 500

const TIMES = { quietMs: QUIET_MS, quietWithinMs: QUIET_WITHIN_MS, lateFocusMs: LATE_FOCUS_MS }

export const VIEW_ELEMENTS_JS = `(${defineViews})('${ELEMENTS}', ${JSON.stringify(TIMES)})`
