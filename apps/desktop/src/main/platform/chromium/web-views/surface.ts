import type { Rect } from '../../desktop-platform'
import type { Session } from '../devtools'

/** What a view's page is drawn on: an element of our own page, or a window. It begins with a blank page. */
export interface Surface {
  /** The page's target, whose id is also that of its top frame. */
  id: string
  session: Session
  ownWindow: boolean
  show(look: Look): Promise<unknown>
  raise(): Promise<unknown>
  /**
   * Completes a click of the person. The browser moves the focus into a view only from a frame that it knows to have it,
   * and knows of none after some starts, or when that frame was removed.
   */
  focus(): Promise<unknown>
  /** Gives the page the keys unless something of ours has them. */
  focusIfFree(): Promise<unknown>
  reload(): Promise<unknown>
  /** Runs `press` while keys reach this page and no other. */
  withKeys(press: () => Promise<void>): Promise<void>
  /** To be called when the page or a frame of it opens a window. Absent where the surface hears of that by itself. */
  opensWindow?(window: { url: string; windowFeatures: string[]; userGesture: boolean }): void
  close(): Promise<unknown>
}

export interface Look {
  rect: Rect | null
  /** Also without a rectangle. */
  drawn: boolean
}

/** A pop-up that waits to become the surface of a view. */
export interface Popup {
  /** That of its surface. */
  id: string
  /** It has no address yet. Its opener fills it, or sends it to one. */
  blank: boolean
  open(events: SurfaceEvents): Promise<Surface>
  refuse(): void
}

export interface SurfaceEvents {
  newWindow(url: string, popup?: Popup): void
  /** Whether a filled form of the page went to this address. */
  hasPosted(url: string): Promise<boolean>
  permit(kind: string, url: string): Promise<boolean>
  /** How many milliseconds ago the page got a key of the person's. */
  typedAgo(): Promise<number>
  /** The page closed itself, or the person its window. */
  closed(): void
  /** It went with our own page or with the browser, and another one can be made now. */
  lost(): void
}
