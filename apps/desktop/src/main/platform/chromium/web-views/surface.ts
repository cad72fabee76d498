import type { Rect } from '../../desktop-platform'
import type { Session } from '../devtools'

/** Where a view's page is drawn: in an element of our own page, or in a window. It starts with a blank page. */
export interface Surface {
  /** The id of the page's DevTools target, which is also the id of its top frame. */
  id: string
  session: Session
  ownWindow: boolean
  show(placement: Placement): Promise<unknown>
  raise(): Promise<unknown>
  /**
   * Gives the view the focus after the person has clicked in it. The browser does so by itself only if it knows which
   * frame had the focus before. It does not know after some starts, or when that frame was removed.
   */
  focus(): Promise<unknown>
  /** Gives the page the focus unless an element of ours has it. */
  focusIfFree(): Promise<unknown>
  reload(): Promise<unknown>
  /** Runs `press` while this page has the keyboard focus. */
  withKeys(press: () => Promise<void>): Promise<void>
  /** Call this when the page or one of its frames opens a window. Undefined if the surface detects that by itself. */
  opensWindow?(window: { url: string; windowFeatures: string[]; userGesture: boolean }): void
  close(): Promise<unknown>
}

export interface Placement {
  rect: Rect | null
  /** Whether the page is rendered even while hidden, as screenshots and key presses need it. */
  drawn: boolean
}

/** A pop-up window that has opened but has no view yet. */
export interface Popup {
  /** The id that the pop-up's surface will have. */
  id: string
  /** Whether the pop-up has no address yet. The opener then writes its content or navigates it. */
  blank: boolean
  open(events: SurfaceEvents): Promise<Surface>
  refuse(): void
}

export interface SurfaceEvents {
  newWindow(url: string, popup?: Popup): void
  /** Whether the page has sent a POST form to this address. */
  hasPosted(url: string): Promise<boolean>
  permit(kind: string, url: string): Promise<boolean>
  /** Milliseconds since the person last pressed a key in the page. */
  typedAgo(): Promise<number>
  /** The page has closed itself, or the person has closed its window. */
  closed(): void
  /** The surface was lost with our own page or with the browser. A new one can be opened now. */
  lost(): void
}
