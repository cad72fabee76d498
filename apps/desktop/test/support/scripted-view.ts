/*
 * Stands in for a browser view in tests, with plain fields in place of a real page. A view owns
 * one page, and the page keeps its address and passes its events to whoever subscribed. Loading
 * and closing both go through the page's emit method, which a test can also call directly to play
 * an event of its own.
 */
import { originOf, type PageQuestion } from '@pelmoria/contract'
import { Listeners } from '@pelmoria/engine/basics'
import type { FrameHandle, PageEvent, PageHandle, Rect, RunOptions, WebView } from '../../src/main/platform'

/** A page without a browser. Every load ends at once; replace a method for anything else. */
export class ScriptedPage implements PageHandle {
  destroyed = false
  address = ''
  asks: PageQuestion | null = null
  private readonly listeners = new Listeners<[PageEvent, string]>()

  url = () => this.address
  site = () => originOf(this.address)
  title = () => ''
  loading = () => false
  canGoBack = () => false
  canGoForward = () => false
  ready = async () => {}
  back = () => {}
  forward = () => {}
  reload = () => {}
  mayClose = async () => true
  run = async <T>(_code: string, _options?: RunOptions) => undefined as T
  frames = async (): Promise<FrameHandle[]> => []
  capture = async (): Promise<Buffer | null> => null
  key = async (_name: string) => {}
  question = () => this.asks
  answer = (_yes: boolean, _text?: string) => {}
  takePopup = (): WebView | null => null

  load = async (url: string) => {
    this.emit('started', url)
    // The address changes only after "started" went out. On a first load, a listener for that
    // event gets the new URL as its argument while url() still returns the empty start value. The
    // three later events carry the new address by default.
    this.address = url
    for (const event of ['committed', 'dom-ready', 'loaded'] as const) this.emit(event)
  }

  on(event: PageEvent, run: (url: string) => void): () => void {
    // All events share one list of listeners, so each subscription filters by name itself.
    return this.listeners.add((happened, url) => happened === event && run(url))
  }

  emit(event: PageEvent, url = this.address): void {
    // Set before the listeners run, so that a listener for "gone" already finds the page
    // destroyed.
    if (event === 'gone') this.destroyed = true
    this.listeners.emit(event, url)
  }
}

export class ScriptedView implements WebView {
  readonly page = new ScriptedPage()
  readonly ownWindow = false
  rect: Rect | null = null
  drawn = false

  place(rect: Rect | null): void {
    this.rect = rect
  }

  keepDrawn(on: boolean): void {
    this.drawn = on
  }

  raise(): void {}

  focus(): void {}

  close(): void {
    // Closing a second time, or after a test emitted "gone" itself, tells the listeners nothing
    // more.
    if (!this.page.destroyed) this.page.emit('gone')
  }
}
