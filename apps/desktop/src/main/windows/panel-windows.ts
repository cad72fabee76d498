import path from 'node:path'
import {
  DECK_NAME,
  PANEL_CHANNELS,
  PANEL_TITLE_MAX,
  type PanelRef,
  type PanelSelf,
  type PanelTool,
  readPanelRef,
} from '@pelmoria/contract'
import { readJson, writePrivateFile } from '@pelmoria/engine/basics'
import { push } from '../bridge/serve'
import { type AppWindow, type DesktopPlatform, type Display, primaryDisplay } from '../platform'
import { bringUp } from './bring-up'
import type { Leaving } from './leaving'
import { audiencePlace, placeFor, readSavedPlaces, type SavedPlaces } from './panel-placement'

interface PanelWindowsDeps {
  platform: Pick<
    DesktopPlatform,
    'paths' | 'openWindow' | 'focusedWindow' | 'displays' | 'displayMatching' | 'displayAtPointer'
  >
  /** Null while there is no main window. */
  main(): AppWindow | null
  leaving: Pick<Leaving, 'canAsk' | 'askPage'>
}

interface Panel {
  ref: PanelRef
  win: AppWindow
  title: string
  /** A deck that the slide editor has not fetched yet. */
  pickedDeck?: string
  gone: Promise<void>
}

const AUDIENCE: PanelTool = 'slides'

/** The separate windows for tools of the rail: at most one for each tool and conversation. */
export class PanelWindows {
  private readonly open = new Map<string, Panel>()
  /** Windows are opened one after the other, so that two quick requests for the same panel open only one. */
  private lastShow: Promise<unknown> = Promise.resolve()
  private lastSave: Promise<void> = Promise.resolve()

  constructor(private readonly deps: PanelWindowsDeps) {}

  readonly list = (): PanelRef[] => this.livePanels().map(({ ref }) => ref)

  readonly windows = (): AppWindow[] => this.livePanels().map(({ win }) => win)

  /** Whether a window shows slides to an audience. */
  get hasAudience(): boolean {
    return this.livePanels().some(({ ref }) => ref.tool === AUDIENCE)
  }

  refOf(window: AppWindow): PanelRef | null {
    return this.panelIn(window)?.ref ?? null
  }

  selfOf(window: AppWindow): PanelSelf | null {
    const panel = this.panelIn(window)
    return panel ? { ...panel.ref, title: panel.title } : null
  }

  async show({ tool, sessionKey }: PanelRef, title: unknown): Promise<'opened' | 'focused'> {
    const ref = readPanelRef(tool, sessionKey)
    if (!ref) throw new Error('bad panel')
    const shown = this.lastShow.then(async () => {
      if (ref.tool === AUDIENCE) await this.moveToProjector(ref)
      if (await this.focus(ref)) return 'focused'
      await this.create(ref, panelTitle(title))
      return 'opened'
    })
    this.lastShow = shown.catch(() => {}) // the caller gets the error
    return shown
  }

  /** Returns false if the panel is not open. */
  async focus(ref: PanelRef): Promise<boolean> {
    const panel = this.findPanel(ref)
    if (panel) await bringUp(panel.win)
    return panel !== undefined
  }

  /** The display under the pointer. If that one shows slides to an audience, another display, where there is one. */
  readonly displayForPerson = async (): Promise<Display> => {
    const { platform } = this.deps
    const display = await platform.displayAtPointer()
    const audience = this.livePanels().find(({ ref }) => ref.tool === AUDIENCE)
    if (!audience || (await this.displayOf(audience.win))?.id !== display.id) return display
    return (await platform.displays()).find(({ id }) => id !== display.id) ?? display
  }

  /** Passes a deck to an open slide editor. */
  async pick(ref: PanelRef, deck: unknown): Promise<boolean> {
    const panel = ref.tool === 'slides-editor' ? this.findPanel(ref) : undefined
    if (!panel || typeof deck !== 'string' || !DECK_NAME.test(deck)) return false
    panel.pickedDeck = deck
    await bringUp(panel.win)
    push(panel.win, PANEL_CHANNELS, 'onPicked')
    return true
  }

  /** Returns the deck that was passed to the panel, and clears it. */
  takePick(ref: PanelRef): string | null {
    const panel = this.findPanel(ref)
    const deck = panel?.pickedDeck ?? null
    if (panel) panel.pickedDeck = undefined
    return deck
  }

  async close(ref: PanelRef): Promise<void> {
    await this.findPanel(ref)?.win.close()
  }

  /** Closes all panel windows, also one that is still opening, and waits until their positions are saved. */
  readonly closeAll = async (): Promise<void> => {
    await this.lastShow
    const closings = this.livePanels().map(({ win, gone }) => win.close().then(() => gone))
    await Promise.allSettled(closings) // a window may have closed by itself
    await this.lastSave
  }

  /** Opens the panel's window. */
  private async create(ref: PanelRef, title: string): Promise<void> {
    const { platform, leaving } = this.deps
    const win = await platform.openWindow({
      page: 'index.html',
      title: title ? `${title} — pelmoria` : 'pelmoria',
      ...(await this.placeOf(ref.tool)),
      minWidth: 420,
      minHeight: 320,
      background: ref.tool === AUDIENCE ? '#000000' : '#ffffff',
    })
    // Register the panel right away: the page first asks which panel it is.
    const key = keyOf(ref)
    let resolveGone = () => {}
    const gone = new Promise<void>((resolve) => {
      resolveGone = resolve
    })
    const panel: Panel = { ref, win, title, gone }
    this.open.set(key, panel)
    const removePanel = () => {
      if (this.open.get(key) === panel) this.open.delete(key)
      this.notifyChange()
      resolveGone()
    }
    let wasAsked = false
    win.onClose(() => {
      this.lastSave = this.lastSave.then(() => this.savePlace(ref.tool, win))
      if (ref.tool === AUDIENCE || !leaving.canAsk(win)) return 'close'
      // Destroy the window after `askPage` in any case: a crashed page never closes it.
      if (!wasAsked) void leaving.askPage(win).then(() => win.destroy().finally(removePanel))
      wasAsked = true
      return 'hide'
    })
    win.on('closed', removePanel)
    this.notifyChange()
  }

  private async placeOf(tool: PanelTool) {
    const { platform } = this.deps
    const displays = await platform.displays()
    if (tool !== AUDIENCE) return placeFor(this.loadSavedPlaces()[tool], displays, primaryDisplay(displays))
    return audiencePlace(displays, (await this.presenterDisplay())?.id)
  }

  private async presenterDisplay(): Promise<Display | null> {
    const { platform, main } = this.deps
    const focused = platform.focusedWindow()
    // At the second click of a double click, the focus may already be in the audience's window, which the first click
    // opened.
    const presenter = focused && this.refOf(focused)?.tool !== AUDIENCE ? focused : main()
    return presenter && platform.displayMatching(presenter.bounds())
  }

  /**
   * The audience's window may be on the presenter's display, if the projector was connected after the window had
   * opened. Moves it to the projector.
   */
  private async moveToProjector(ref: PanelRef): Promise<void> {
    const win = this.findPanel(ref)?.win
    const display = win && (await this.displayOf(win))
    if (!display || display.id !== (await this.presenterDisplay())?.id) return
    const { fullscreen, ...place } = audiencePlace(await this.deps.platform.displays(), display.id)
    if (!fullscreen) return
    await win.setBounds(place)
    await win.setFullscreen(true)
  }

  /**
   * Finds the display by the page's position: the bounds are not updated when the system moves a window in full screen.
   */
  private async displayOf(win: AppWindow): Promise<Display | null> {
    const origin = await win.contentOrigin().catch(() => null) // the window is closing
    return origin && this.deps.platform.displayMatching({ ...origin, width: 1, height: 1 })
  }

  /** Reports the open panels to all windows, and updates which of them are muted. */
  private notifyChange(): void {
    this.sound()
    push(this.withMain(this.windows()), PANEL_CHANNELS, 'onChange', this.list())
  }

  /** While an audience's window is open, the main window and all other panels are muted. */
  private sound(): void {
    const all = this.livePanels()
    const others = all.filter(({ ref }) => ref.tool !== AUDIENCE).map(({ win }) => win)
    const muted = others.length < all.length
    for (const window of this.withMain(others)) window.setMuted(muted).catch(() => {}) // the window is closing
  }

  private get boundsFile(): string {
    return path.join(this.deps.platform.paths.data, 'panel-bounds.json')
  }

  /** Empty without a valid file. Panels then open at their default position. */
  private loadSavedPlaces(): SavedPlaces {
    return readSavedPlaces(readJson(this.boundsFile))
  }

  private async savePlace(tool: PanelTool, window: AppWindow): Promise<void> {
    try {
      const bounds = window.bounds()
      const { id: displayId } = await this.deps.platform.displayMatching(bounds)
      writePrivateFile(
        this.boundsFile,
        JSON.stringify({ ...this.loadSavedPlaces(), [tool]: { bounds, displayId } }),
      )
    } catch {
      // Ignore a failure: the tool keeps its previously saved place.
    }
  }

  private livePanels(): Panel[] {
    return [...this.open.values()].filter(({ win }) => !win.destroyed)
  }

  private findPanel(ref: PanelRef): Panel | undefined {
    const panel = this.open.get(keyOf(ref))
    return panel?.win.destroyed ? undefined : panel
  }

  private panelIn(window: AppWindow): Panel | undefined {
    return this.livePanels().find(({ win }) => win === window)
  }

  private withMain(windows: AppWindow[]): AppWindow[] {
    return [this.deps.main(), ...windows].filter((window) => window !== null)
  }
}

const keyOf = ({ tool, sessionKey }: PanelRef): string => `${tool}\n${sessionKey}`

const panelTitle = (title: unknown): string =>
  typeof title === 'string' ? title.replace(/\s+/g, ' ').trim().slice(0, PANEL_TITLE_MAX) : ''
