import type { PopupCard } from '@pelmoria/contract'
import type { AppWindow, DesktopPlatform, Rect } from '../platform'

const POPUP = { width: 400, margin: 16, min: 120 }
const FIRST_HEIGHT = 260
const TITLE = '승인 요청 — pelmoria'

type Platform = Pick<DesktopPlatform, 'openWindow' | 'displayAtPointer' | 'displayMatching'>

/** The bottom right corner of the work area. A zoomed page needs a larger window. */
const popupBounds = (area: Rect, wantedHeight: number, zoom = 1): Rect => {
  const { margin, min } = POPUP
  const width = Math.round(Math.min(POPUP.width * Math.max(1, zoom), area.width - 2 * margin))
  const height = Math.round(Math.max(min, Math.min(wantedHeight * zoom, area.height - 2 * margin)))
  return { x: area.x + area.width - width - margin, y: area.y + area.height - height - margin, width, height }
}

/** Creates the approval pop-up. Its window stays hidden until `showInactive`. */
export const makePopup = (platform: Platform, dismissed: () => void): PopupWindow =>
  new PopupWindow(platform, dismissed)

/**
 * The window of the approval pop-up. Accepts calls at once, and runs them one after another once the window has opened.
 */
export class PopupWindow {
  private opened: AppWindow | null = null
  private failed = false
  private area: Rect = { x: 0, y: 0, width: 0, height: 0 }
  private height = FIRST_HEIGHT
  private shouldShow = false
  private steps: Promise<void>

  constructor(
    private readonly platform: Platform,
    dismissed: () => void,
  ) {
    this.steps = this.open(dismissed).catch((error) => {
      this.failed = true
      logFailure(error)
    })
  }

  window(): AppWindow | null {
    return this.opened
  }

  isDestroyed(): boolean {
    return this.failed || this.opened?.destroyed === true
  }

  /**
   * Shows the window on the display under the pointer, without taking the focus. `shown` is called when it has become
   * visible, which can take a while on a busy PC.
   */
  showInactive(shown: () => void): void {
    this.shouldShow = true
    this.enqueue(async (window) => {
      // The person can minimise the window with the browser's button, but not restore it, since it is not in the task
      // bar. Setting its bounds restores it.
      if (!this.shouldShow || (window.visible && !window.minimized)) return
      await this.readArea()
      await this.updateBounds(window)
      await window.showInactive()
      shown()
    })
  }

  hide(): void {
    this.shouldShow = false
    this.enqueue(async (window) => {
      if (!this.shouldShow) await window.hide()
    })
  }

  /** Sends the cards to the page. A page that has not loaded yet asks for them itself. */
  send(channel: string, cards: PopupCard[]): void {
    this.opened?.send(channel, cards)
  }

  /** Changes the height. The window stays on the display where it was last shown. */
  fit(height: number): void {
    this.height = height
    this.enqueue((window) => this.updateBounds(window))
  }

  private async open(dismissed: () => void): Promise<void> {
    await this.readArea()
    const window = await this.platform.openWindow({
      page: 'popup.html',
      title: TITLE,
      background: '#ffffff',
      floating: true,
      ...popupBounds(this.area, this.height),
    })
    this.opened = window
    // Hide the window in place of closing it, since creating another one takes time.
    window.onClose(() => {
      dismissed()
      return 'hide'
    })
    await window.loaded
  }

  private async readArea(): Promise<void> {
    this.area = (await this.platform.displayAtPointer()).workArea
  }

  private async updateBounds(window: AppWindow): Promise<void> {
    // The display may have been resized or disconnected since. Then the nearest one is used.
    this.area = (await this.platform.displayMatching(this.area)).workArea
    const origin = await window.contentOrigin()
    await window.setBounds(popupBounds(this.area, this.height, origin?.zoom))
  }

  private enqueue(step: (window: AppWindow) => Promise<void>): void {
    this.steps = this.steps
      .then(() => (this.opened && !this.opened.destroyed ? step(this.opened) : undefined))
      .catch(logFailure)
  }
}

const logFailure = (error: unknown): void => console.error('[pelmoria] the approval pop-up failed', error)
