import { defineViews } from './define-views.js'
import type { Look } from './surface'

export type ElementEvent =
  | { id: string; type: 'newwindow'; url: string; window: number; popup: boolean }
  | { id: string; type: 'close' }
  | { id: string; type: 'permission'; request: number; kind: string; url: string }

/** What `VIEW_ELEMENTS_JS` defines in our own page. */
export interface ViewElements {
  /** Resolves when its blank page, "about:blank#" and the id, is there. A pop-up has its own, and loads once it is shown. */
  create(id: string, partition: string, popup?: number): void
  show(id: string, look: Look): void
  focus(id: string): void
  focusIfFree(id: string): void
  reload(id: string): void
  remove(id: string): void
  /** Waits until something has happened. */
  events(): ElementEvent[]
  decide(request: number, allow: boolean): void
  /** The view that has the focus, if one has. */
  focused(): string | undefined
  /** False when the view did not get it. */
  lendFocus(id: string): boolean
  /** False when a key came to our page meanwhile. It did nothing there. */
  takeFocusBack(): boolean
}

export const ELEMENTS = 'pelmoriaViews'

/** How long the person must have left the keys alone, and how long that is waited for. */
export const QUIET_MS = 1500
export const QUIET_WITHIN_MS = 10_000

/** A view that goes this soon after it has taken the focus from a field gives it back. */
const LATE_FOCUS_MS = 500

const TIMES = { quietMs: QUIET_MS, quietWithinMs: QUIET_WITHIN_MS, lateFocusMs: LATE_FOCUS_MS }

export const VIEW_ELEMENTS_JS = `(${defineViews})('${ELEMENTS}', ${JSON.stringify(TIMES)})`
