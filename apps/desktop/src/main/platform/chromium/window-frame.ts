import type { Rect, WindowOptions } from '../desktop-platform'
import { centred, primaryDisplay } from '../displays'
import type { PageTarget } from './chromium-host'
import type { Session } from './devtools'
import { readDisplays } from './screen-infos'

type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

/**
 * The position, size and state of a window. They stay available after the window has closed, for the window that
 * replaces it.
 */
export class WindowFrame {
  private state: WindowState = 'normal'
  private stateBeforeMinimizing: WindowState = 'normal'
  private lastBounds: Rect
  private hasPosition: boolean
  /** The height of the title bar above the window's bounds. */
  private titleBar = 0
  private window: { browser: Session; windowId: number } | undefined

  constructor(private readonly options: WindowOptions) {
    const { x = 0, y = 0, width, height } = options
    this.lastBounds = { x, y, width, height }
    this.hasPosition = options.x !== undefined && options.y !== undefined
  }

  get minimized(): boolean {
    return this.state === 'minimized'
  }

  /** The bounds when the window was last in its normal state. */
  get bounds(): Rect {
    return { ...this.lastBounds }
  }

  /**
   * Moves a new window to its position. Without one, the window stays where the browser has opened it, at the place of
   * the last window; if their sizes differ, it is centred.
   */
  async attach(browser: Session, page: PageTarget): Promise<void> {
    const { windowId, bounds } = await browser.send('Browser.getWindowForTarget', { targetId: page.id })
    this.window = { browser, windowId }
    const { lastBounds } = this
    const keepsPlace =
      bounds.windowState !== 'normal' ||
      (bounds.width === lastBounds.width && bounds.height === lastBounds.height)
    if (this.hasPosition) {
      if (bounds.windowState !== 'normal') await this.sendBounds({ windowState: 'normal' })
      await this.setBounds(lastBounds)
    } else if (keepsPlace) await this.read()
    else await this.setBounds(centred(lastBounds, primaryDisplay(await readDisplays(page.session)).workArea))
    // After the move, since full screen uses the display on which the window is.
    if (this.options.fullscreen) await this.setState('fullscreen')
  }

  /** Called when the window has closed. */
  detach(): void {
    this.window = undefined
  }

  async setBounds(change: Partial<Rect>): Promise<void> {
    const { x, y, width, height } = { ...this.lastBounds, ...change }
    const { minWidth = 0, minHeight = 0 } = this.options
    const bounds = {
      left: Math.round(x),
      top: Math.round(y),
      width: Math.round(Math.max(width, minWidth)),
      height: Math.round(Math.max(height, minHeight)),
    }
    this.lastBounds = { x: bounds.left, y: bounds.top, width: bounds.width, height: bounds.height }
    this.hasPosition = true
    if (this.state !== 'normal') await this.sendBounds({ windowState: 'normal' })
    this.state = 'normal'
    await this.sendBounds({
      ...bounds,
      top: bounds.top - this.titleBar,
      height: bounds.height + this.titleBar,
    })
  }

  /**
   * When a frameless window was not possible, the title bar is added above the bounds, so that the page keeps its size.
   */
  async addTitleBar(page: Session): Promise<void> {
    // The title bar's height: the height that the frame adds, minus its top and bottom borders, which are as thick as
    // the side borders.
    const expression = 'outerHeight - innerHeight - (outerWidth - innerWidth)'
    const { result } = await page.send('Runtime.evaluate', { expression })
    this.titleBar = Math.max(0, Number(result.value) || 0)
    await this.setBounds({})
  }

  async setState(windowState: WindowState): Promise<void> {
    // The browser changes from one special state to another only through the normal state, except from maximized to
    // minimized.
    const isBetweenSpecialStates = ![this.state, windowState].includes('normal') && this.state !== windowState
    const needsNormalFirst =
      isBetweenSpecialStates && !(this.state === 'maximized' && windowState === 'minimized')
    if (needsNormalFirst) await this.sendBounds({ windowState: 'normal' })
    await this.sendBounds({ windowState })
    await this.read()
  }

  async restore(): Promise<void> {
    if (this.minimized) await this.setState(this.stateBeforeMinimizing)
  }

  /**
   * Call this before hiding the window. Hidden in full screen, it would come back in its normal size, but without its
   * title bar.
   */
  async leaveFullscreen(): Promise<void> {
    await this.read()
    if (this.state === 'fullscreen') await this.setState('normal')
  }

  async read(): Promise<void> {
    if (!this.window) return
    const { browser, windowId } = this.window
    const { bounds } = await browser.send('Browser.getWindowBounds', { windowId })
    const { left: x = 0, top: y = 0, width = 0, height = 0, windowState = 'normal' } = bounds
    this.state = windowState
    if (windowState !== 'minimized') this.stateBeforeMinimizing = windowState
    if (windowState === 'normal')
      this.lastBounds = { x, y: y + this.titleBar, width, height: height - this.titleBar }
  }

  /** The browser has no minimum size for windows. `setBounds` enlarges one that the person has made too small. */
  async enforceMinimumSize(): Promise<void> {
    const { minWidth = 0, minHeight = 0 } = this.options
    const tooSmall = this.lastBounds.width < minWidth || this.lastBounds.height < minHeight
    if (tooSmall && this.state === 'normal') await this.setBounds({})
  }

  private async sendBounds(bounds: object): Promise<void> {
    const { window } = this
    await window?.browser.send('Browser.setWindowBounds', { windowId: window.windowId, bounds })
  }
}
