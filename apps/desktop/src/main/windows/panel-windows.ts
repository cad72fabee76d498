import { readFileSync } from 'node:fs'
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
import { writePrivateFile } from '@pelmoria/engine/basics'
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
  /** The main window, while it lives. */
  main(): AppWindow | null
  leaving: Pick<Leaving, 'isHeardBy' | 'askPage'>
}

interface Panel {
  ref: PanelRef
  win: AppWindow
  title: string
  /** The deck that a slide editor has yet to take. */
  pick?: string
  gone: Promise<void>
}

const AUDIENCE: PanelTool = 'slides'

/** The windows into which tools of the rail pop out: one for each tool and conversation. */
export class PanelWindows {
  private readonly open = new Map<string, Panel>()
  /** Windows are made one after the other, so that two quick requests for a panel make one. */
  private lastShow: Promise<unknown> = Promise.resolve()
  private lastSave: Promise<void> = Promise.resolve()

  constructor(private readonly deps: PanelWindowsDeps) {}

  readonly list = (): PanelRef[] => this.live().map(({ ref }) => ref)

  readonly windows = (): AppWindow[] => this.live().map(({ win }) => win)

  /** A window shows slides to an audience. */
  get hasAudience(): boolean {
    return this.live().some(({ ref }) => ref.tool === AUDIENCE)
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
      if (ref.tool === AUDIENCE) await this.leavePresenter(ref)
      if (await this.focus(ref)) return 'focused'
      await this.create(ref, panelTitle(title))
      return 'opened'
    })
    this.lastShow = shown.catch(() => {}) // its caller is told
    return shown
  }

  /** False when that panel is not open. */
  async focus(ref: PanelRef): Promise<boolean> {
    const panel = this.find(ref)
    if (panel) await bringUp(panel.win)
    return panel !== undefined
  }

  /** The display under the pointer, but never the one where an audience is to see slides alone. */
  readonly displayForPerson = async (): Promise<Display> => {
    const { platform } = this.deps
    const display = await platform.displayAtPointer()
    const audience = this.live().find(({ ref }) => ref.tool === AUDIENCE)
    if (!audience || (await this.displayOf(audience.win))?.id !== display.id) return display
    return (await platform.displays()).find(({ id }) => id !== display.id) ?? display
  }

  /** Hands a deck to an open slide editor. */
  async pick(ref: PanelRef, deck: unknown): Promise<boolean> {
    const panel = ref.tool === 'slides-editor' ? this.find(ref) : undefined
    if (!panel || typeof deck !== 'string' || !DECK_NAME.test(deck)) return false
    panel.pick = deck
    await bringUp(panel.win)
    push(panel.win, PANEL_CHANNELS, 'onPicked')
    return true
  }

  /** The deck that was handed to that panel, once. */
  takePick(ref: PanelRef): string | null {
    const panel = this.find(ref)
    const deck = panel?.pick ?? null
    if (panel) panel.pick = undefined
    return deck
  }

  async close(ref: PanelRef): Promise<void> {
    await this.find(ref)?.win.close()
  }

  /** Also closes a window that is still opening, and waits until their places are saved. */
  readonly closeAll = async (): Promise<void> => {
    await this.lastShow
    const closings = this.live().map(({ win, gone }) => win.close().then(() => gone))
    await Promise.allSettled(closings) // one may have gone by itself
    await this.lastSave
  }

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
    // At once: the page's first question is which panel it is.
    const key = keyOf(ref)
    let noteGone = () => {}
    const gone = new Promise<void>((resolve) => {
      noteGone = resolve
    })
    const panel: Panel = { ref, win, title, gone }
    this.open.set(key, panel)
    const forget = () => {
      if (this.open.get(key) === panel) this.open.delete(key)
      this.changed()
      noteGone()
    }
    let leaves = false
    win.onClose(() => {
      this.lastSave = this.lastSave.then(() => this.savePlace(ref.tool, win))
      if (ref.tool === AUDIENCE || !leaving.isHeardBy(win)) return 'close'
      // A window whose page has crashed reports no end.
      if (!leaves) void leaving.askPage(win).then(() => win.destroy().finally(forget))
      leaves = true
      return 'hide'
    })
    win.on('closed', forget)
    this.changed()
  }

  private async placeOf(tool: PanelTool) {
    const { platform } = this.deps
    const displays = await platform.displays()
    if (tool !== AUDIENCE) return placeFor(this.saved()[tool], displays, primaryDisplay(displays))
    return audiencePlace(displays, (await this.presenterDisplay())?.id)
  }

  private async presenterDisplay(): Promise<Display | null> {
    const { platform, main } = this.deps
    const focused = platform.focusedWindow()
    // After a double click on its button, the audience's window may have the focus already.
    const presenter = focused && this.refOf(focused)?.tool !== AUDIENCE ? focused : main()
    return presenter && platform.displayMatching(presenter.bounds())
  }

  /** An audience window lies on the presenter's display when the projector was plugged in, or in again, after it opened. */
  private async leavePresenter(ref: PanelRef): Promise<void> {
    const win = this.find(ref)?.win
    const display = win && (await this.displayOf(win))
    if (!display || display.id !== (await this.presenterDisplay())?.id) return
    const { fullscreen, ...place } = audiencePlace(await this.deps.platform.displays(), display.id)
    if (!fullscreen) return
    await win.setBounds(place)
    await win.setFullscreen(true)
  }

  /** Where the window is now: its bounds do not follow when the system moves it in full screen. */
  private async displayOf(win: AppWindow): Promise<Display | null> {
    const origin = await win.contentOrigin().catch(() => null) // it is closing
    return origin && this.deps.platform.displayMatching({ ...origin, width: 1, height: 1 })
  }

  private changed(): void {
    this.sound()
    push(this.withMain(this.windows()), PANEL_CHANNELS, 'onChange', this.list())
  }

  /** While an audience window is open, sound comes from it alone. */
  private sound(): void {
    const all = this.live()
    const others = all.filter(({ ref }) => ref.tool !== AUDIENCE).map(({ win }) => win)
    const muted = others.length < all.length
    for (const window of this.withMain(others)) window.setMuted(muted).catch(() => {}) // it is closing
  }

  private get boundsFile(): string {
    return path.join(this.deps.platform.paths.data, 'panel-bounds.json')
  }

  private saved(): SavedPlaces {
    try {
      return readSavedPlaces(JSON.parse(readFileSync(this.boundsFile, 'utf8')))
    } catch {
      return {} // panels then open at their first place
    }
  }

  private async savePlace(tool: PanelTool, window: AppWindow): Promise<void> {
    try {
      const bounds = window.bounds()
      const { id: displayId } = await this.deps.platform.displayMatching(bounds)
      writePrivateFile(this.boundsFile, JSON.stringify({ ...this.saved(), [tool]: { bounds, displayId } }))
    } catch {
      // The tool keeps its former place.
    }
  }

  private live(): Panel[] {
    return [...this.open.values()].filter(({ win }) => !win.destroyed)
  }

  private find(ref: PanelRef): Panel | undefined {
    const panel = this.open.get(keyOf(ref))
    return panel?.win.destroyed ? undefined : panel
  }

  private panelIn(window: AppWindow): Panel | undefined {
    return this.live().find(({ win }) => win === window)
  }

  private withMain(windows: AppWindow[]): AppWindow[] {
    return [this.deps.main(), ...windows].filter((window) => window !== null)
  }
}

const keyOf = ({ tool, sessionKey }: PanelRef): string => `${tool}\n${sessionKey}`

const panelTitle = (title: unknown): string =>
  typeof title === 'string' ? title.replace(/\s+/g, ' ').trim().slice(0, PANEL_TITLE_MAX) : ''
