import { randomUUID } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'
import type { DevTools, Session } from '../devtools'
import { evaluate } from './evaluate'
import type { Surface, SurfaceEvents } from './surface'
import {
  ELEMENTS,
  type ElementEvent,
  QUIET_MS,
  QUIET_WITHIN_MS,
  VIEW_ELEMENTS_JS,
  type ViewElements,
} from './view-elements'

/** A page that does not answer within this time counts as hanging. On a busy PC any page can take a second. */
const ANSWER_MS = 3000
const NO_FOCUS = 'The key was not pressed: the person is typing or has a dialog open. Try again in a moment.'

interface EmbeddedView {
  events: SurfaceEvents
  targetId?: string
  /**
   * The targets of the windows that the page has opened. The element's "newwindow" events arrive a little later, in the
   * same order.
   */
  windows: string[]
}

/** The views that are elements of one of our documents. They end with the document. */
export class EmbeddedSurfaces {
  private readonly views = new Map<string, EmbeddedView>()
  /** Key presses wait for each other, since only one view can have the focus. */
  private lastKey: Promise<unknown> = Promise.resolve()

  private constructor(
    private readonly devtools: DevTools,
    private readonly host: Session,
    private readonly partition: string,
  ) {
    devtools.browser.on('Target.targetCreated', ({ targetInfo: { targetId, openerId } }) => {
      for (const view of this.views.values())
        if (openerId && view.targetId === openerId) view.windows.push(targetId)
    })
  }

  /** Undefined if the browser has no view elements. */
  static async inPage(
    devtools: DevTools,
    host: Session,
    partition: string,
  ): Promise<EmbeddedSurfaces | undefined> {
    if (!(await evaluate(host, VIEW_ELEMENTS_JS))) return undefined
    const surfaces = new EmbeddedSurfaces(devtools, host, partition)
    surfaces.listen().catch(() => {}) // rejects when the document ends
    return surfaces
  }

  async open(events: SurfaceEvents, popup?: { window: number; targetId: string }): Promise<Surface> {
    const { browser } = this.devtools
    const id = randomUUID()
    const view: EmbeddedView = { events, windows: [] }
    this.views.set(id, view)
    const close = () => {
      this.views.delete(id)
      return this.call('remove', id)
    }
    try {
      await this.call('create', id, this.partition, popup?.window)
      // A new view's page is found by the id in its address; a pop-up already has a page.
      const { targetInfos } = await browser.send('Target.getTargets')
      const { targetId } = popup ?? targetInfos.find(({ url }) => url === `about:blank#${id}`) ?? {}
      if (!targetId) throw new Error('the tab got no page')
      view.targetId = targetId
      const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
      return {
        id: targetId,
        session: this.devtools.session(sessionId),
        ownWindow: false,
        show: (placement) => this.call('show', id, placement),
        raise: async () => {},
        focus: () => this.call('focus', id),
        focusIfFree: () => this.call('focusIfFree', id),
        // `Page.reload` of the protocol would reload our own page.
        reload: () => this.call('reload', id),
        withKeys: (press) => this.withKeys(id, press),
        close,
      }
    } catch (error) {
      close().catch(() => {}) // the element is gone with its document
      throw error
    }
  }

  /**
   * The browser sends a key to whatever has the focus in the window, not to the page that was addressed. So the view
   * gets the focus for the key press.
   */
  private withKeys(id: string, press: () => Promise<void>): Promise<void> {
    const pressed = this.lastKey.then(async () => {
      let arrived = false
      try {
        if (!(await this.waitUntilQuiet()) || !(await this.call('lendFocus', id))) throw new Error(NO_FOCUS)
        await press()
      } finally {
        arrived = await this.call('takeFocusBack')
      }
      if (!arrived) throw new Error(NO_FOCUS)
    })
    this.lastKey = pressed.catch(() => {}) // the caller gets the error
    return pressed
  }

  /** Waits until the person has stopped typing in the focused view. Our page gets no events for those keys. */
  private async waitUntilQuiet(): Promise<boolean> {
    for (const end = Date.now() + QUIET_WITHIN_MS; Date.now() < end; await pause(100)) {
      const view = this.views.get((await this.call('focused')) ?? '')
      // A page that hangs handles no keys, so nobody is typing there.
      const typedAgo =
        view && (await Promise.race([view.events.typedAgo(), pause(ANSWER_MS)]).catch(() => undefined))
      if ((typedAgo ?? QUIET_MS) >= QUIET_MS) return true
    }
    return false
  }

  private async listen(): Promise<never> {
    for (;;) for (const event of await this.call('events')) this.handleEvent(event)
  }

  private handleEvent(event: ElementEvent): void {
    const view = this.views.get(event.id)
    if (event.type === 'close') view?.events.closed()
    if (event.type === 'newwindow' && view)
      this.newWindow(view.events, event, view.windows.shift()).catch(() => {}) // the browser has ended
    if (event.type !== 'permission') return
    // Allow a download here. The person is asked once the file's name is known.
    const allowed =
      event.kind === 'download' || view?.events.permit(PERMISSION_NAMES[event.kind] ?? event.kind, event.url)
    Promise.resolve(allowed)
      .then((allow = false) => this.call('decide', event.request, allow))
      .catch(() => {}) // the view is gone
  }

  /**
   * Pop-ups, and windows opened by a submitted form, keep the page that the browser has created for them. Any other
   * address opens in a new tab.
   */
  private async newWindow(
    view: SurfaceEvents,
    { url, window, popup }: Extract<ElementEvent, { type: 'newwindow' }>,
    targetId: string | undefined,
  ): Promise<void> {
    const keepsWindow =
      popup || (await Promise.race([view.hasPosted(url), pause(ANSWER_MS)]).catch(() => false))
    const refuse = () => void this.call('decide', window, false).catch(() => {}) // our page was reloaded or closed, and the request with it
    if (!keepsWindow || !targetId) {
      refuse()
      return view.newWindow(url)
    }
    const open = (events: SurfaceEvents) => this.open(events, { window, targetId })
    view.newWindow(url, { id: targetId, blank: url === 'about:blank', open, refuse })
  }

  private call<M extends keyof ViewElements>(
    method: M,
    ...args: Parameters<ViewElements[M]>
  ): Promise<ReturnType<ViewElements[M]>> {
    return evaluate(this.host, `${ELEMENTS}.${method}(...${JSON.stringify(args)})`)
  }
}

const PERMISSION_NAMES: Record<string, string> = { clipboardSanitizedWrite: 'clipboard-sanitized-write' }
