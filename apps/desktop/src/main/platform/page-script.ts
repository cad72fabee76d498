/*
 * Builds the script that ties a page to the process, and defines the messages that travel between
 * them. `pageScript` turns `inPage` and its helpers into text, and the page runs that text before
 * its own scripts. From there, messages leave through the binding as packed text, and the process
 * answers through the receiver object. Requests and file paths are matched to their answers by a
 * number. The script also reports focus, and turns navigation away from the page into messages.
 */
import type { PageChannels } from './desktop-platform'
import { isBrowserKey } from './page-guards'
import { wireFormat } from './wire-format'

/** What a page tells the process. */
export type FromPage =
  | { type: 'document' }
  | { type: 'state'; focused: boolean }
  | { type: 'leave'; url: string }
  | { type: 'message'; channel: string; args: unknown[] }
  | { type: 'request'; id: number; channel: string; args: unknown[] }
  | { type: 'path'; id: number }
  | { type: 'notice'; id: number; event: 'click' | 'close' | 'error' }

/** What the process tells a page. */
export type ToPage =
  | { type: 'push'; channel: string; args: unknown[] }
  | { type: 'answer'; id: number; result: unknown }
  | { type: 'failure'; id: number; message: string }
  | { type: 'notice'; id: number; title: string; body: string }
  | { type: 'endNotice'; id: number }

/** The browser's raw way out of a page; gone again before the page's own scripts run. */
export const BINDING = 'pelmoriaPort'
/** Where the process finds the page's receiving end. */
export const RECEIVER = 'pelmoriaReceiver'

/** The text that runs in every new document before its own scripts. */
export function pageScript(title: string, bridge: (channels: PageChannels) => void): string {
  // JSON quotes the title, so quotation marks or backslashes in it cannot break the script's text.
  const names = JSON.stringify({ binding: BINDING, receiver: RECEIVER, title })
  // Functions are inserted as their source text. Each must therefore stand on its own: an import
  // or an outer constant used inside one would not exist in the page.
  return `(${inPage})(globalThis, ${names}, (${wireFormat})(), ${isBrowserKey}, ${bridge})`
}

function inPage(
  page: Page,
  names: { binding: string; receiver: string; title: string },
  wire: ReturnType<typeof wireFormat>,
  swallowed: typeof isBrowserKey,
  bridge: (channels: PageChannels) => void,
): void {
  const port = page[names.binding] as (text: string) => void
  // The port is kept in a local constant first, then removed from the page. This comes before the
  // check for frames, so that a frame loses its binding too.
  delete page[names.binding]
  if (page.top !== page) return // frames inside the page have no way out

  const { document, location, navigation } = page
  const tell = (message: FromPage) => port(wire.pack(message))
  tell({ type: 'document' })

  // Channels
  let lastId = 0
  const waiting = new Map<number, { resolve(result: unknown): void; reject(error: Error): void }>()
  const files = new Map<number, unknown>()
  const listeners = new Map<string, Set<{ run(...args: unknown[]): void }>>()

  const ask = (question: (id: number) => void) =>
    new Promise<unknown>((resolve, reject) => {
      // Ids start at 1 and go up for each question. Requests and file paths share the counter, so
      // an answer with id 2 fits one waiting call only.
      const id = ++lastId
      waiting.set(id, { resolve, reject })
      question(id)
    })

  // Hands out a waiting call once. A second answer with the same id finds nothing, and the `?.` at
  // the callers ignores it.
  const settle = (id: number) => {
    const call = waiting.get(id)
    waiting.delete(id)
    return call
  }

  const hear = (channel: string, args: unknown[]) => {
    // Runs over a copy, so a listener that unsubscribes or adds another does not change the
    // current round. An error in one listener is reported and the next still runs.
    for (const { run } of [...(listeners.get(channel) ?? [])]) {
      try {
        run(...args)
      } catch (error) {
        page.reportError(error)
      }
    }
  }

  const notices = new Map<number, Notice>()
  const notify = (id: number, title: string, body: string) => {
    const notice = new page.Notification(title, { body })
    notices.set(id, notice)
    for (const event of ['click', 'close', 'error'] as const) {
      notice.addEventListener(event, () => tell({ type: 'notice', id, event }))
    }
  }

  const receive = (text: string) => {
    const message = wire.unpack(text) as ToPage
    switch (message.type) {
      case 'push':
        return hear(message.channel, message.args)
      case 'answer':
        return settle(message.id)?.resolve(message.result)
      case 'failure':
        return settle(message.id)?.reject(new Error(message.message))
      case 'notice':
        return notify(message.id, message.title, message.body)
      case 'endNotice':
        return notices.get(message.id)?.close()
    }
  }

  // The file is let go as soon as it is taken, so a second call with the same id gives undefined.
  const takeFile = (id: number) => {
    const file = files.get(id)
    files.delete(id)
    return file
  }

  // Focus, size and place
  let frameWatch: ReturnType<typeof setInterval> | undefined
  // Clears the old timer first, so at most one is running however often this is called.
  const tellState = () => {
    clearInterval(frameWatch)
    const focused = document.hasFocus() && document.visibilityState === 'visible'
    // While a frame inside the page has the focus, the page is not told when the window loses it.
    if (focused && document.activeElement?.tagName === 'IFRAME') {
      // Once the focus is gone, this calls `tellState` again, which stops the timer and reports
      // `focused: false`, at the latest about half a second after the loss.
      frameWatch = setInterval(() => document.hasFocus() || tellState(), 500)
    }
    tell({ type: 'state', focused })
  }
  for (const event of ['focus', 'blur', 'resize']) page.addEventListener(event, tellState)
  document.addEventListener('visibilitychange', tellState)

  // Defined without `writable` or `configurable`, and frozen, so the page's scripts can neither
  // replace the receiver nor change its methods.
  Object.defineProperty(page, names.receiver, { value: Object.freeze({ receive, takeFile, tellState }) })

  // The page stays where it is: other addresses go to the process, which may open them elsewhere.
  let reloading = false
  navigation.addEventListener('navigate', (event) => {
    const { url, sameDocument } = event.destination
    if (sameDocument || event.downloadRequest !== null) return
    if (url.split('#')[0] === location.href.split('#')[0]) {
      reloading = true
      return
    }
    event.preventDefault()
    tell({ type: 'leave', url })
  })
  page.open = (url) => {
    // Relative addresses are resolved here, because the process does not know what they are
    // relative to. The caller gets null, as when a browser opens no window.
    if (url) tell({ type: 'leave', url: new URL(url, location.href).href })
    return null
  }
  const openedElsewhere = (event: PageEvent) => {
    // The path runs from the clicked element outwards, so a click on an image inside a link still
    // finds the link.
    const link = event.composedPath().find((item) => item.tagName === 'A' && item.href)
    // Button 2 is the right one, which opens a menu and follows no link.
    if (!link || event.defaultPrevented || event.button === 2) return
    const here = ['', '_self', '_top', '_parent'].includes(link.target ?? '')
    // A plain left click that stays in this window is left to the `navigate` listener. A link with
    // `_blank`, a middle click or a click with Ctrl would open another window or tab, so it is
    // reported here instead.
    if (here && event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey) return
    event.preventDefault()
    tell({ type: 'leave', url: String(link.href) })
  }
  page.addEventListener('click', openedElsewhere)
  page.addEventListener('auxclick', openedElsewhere)
  // Listens in the capture phase, ahead of handlers on the elements inside. Only the browser's own
  // action is prevented; the page still receives the key.
  page.addEventListener('keydown', (event) => swallowed(event) && event.preventDefault(), true)

  // Closing asks the process first. The browser then raises a question that only the process sees.
  page.addEventListener('beforeunload', (event) => {
    if (!reloading) event.preventDefault()
    // The flag counts for one unload only. Left set, it would let a later close through without
    // the question.
    reloading = false
  })

  document.addEventListener('DOMContentLoaded', () => {
    document.title = names.title
    // A browser in another language would offer to translate the page.
    const keep = document.createElement('meta')
    Object.assign(keep, { name: 'google', content: 'notranslate' })
    document.head.append(keep)
  })

  bridge({
    request: (channel, ...args) => ask((id) => tell({ type: 'request', id, channel, args })),
    message: (channel, ...args) => tell({ type: 'message', channel, args }),
    on: (channel, run) => {
      // The wrapper gives each subscription its own identity. The same function registered twice
      // runs twice, and each returned function removes only its own entry.
      const listener = { run }
      const all = listeners.get(channel) ?? new Set()
      listeners.set(channel, all.add(listener))
      return () => all.delete(listener)
    },
    pathForFile: (file) =>
      ask((id) => {
        // A file cannot travel as text, so it waits here under the question's id until `takeFile`
        // fetches it. It must be stored before the process is told.
        files.set(id, file)
        tell({ type: 'path', id })
      }) as Promise<string | null>,
  })
}

/** The few things of the page's world that are touched here; the process is compiled without them. */
interface Page {
  [name: string]: unknown
  top: unknown
  document: {
    title: string
    visibilityState: string
    activeElement: { tagName: string } | null
    head: { append(element: object): void }
    createElement(name: string): object
    hasFocus(): boolean
    addEventListener(event: string, run: () => void): void
  }
  location: { href: string }
  Notification: new (title: string, options: { body: string }) => Notice
  navigation: { addEventListener(event: 'navigate', run: (event: NavigateEvent) => void): void }
  open(url?: string): null
  reportError(error: unknown): void
  addEventListener(event: string, run: (event: PageEvent) => void, capture?: boolean): void
}

interface Notice {
  addEventListener(event: string, run: () => void): void
  close(): void
}

interface NavigateEvent {
  destination: { url: string; sameDocument: boolean }
  downloadRequest: string | null
  preventDefault(): void
}

interface PageEvent {
  keyCode: number
  button: number
  ctrlKey: boolean
  metaKey: boolean
  altKey: boolean
  shiftKey: boolean
  defaultPrevented: boolean
  composedPath(): { tagName?: string; href?: unknown; target?: string }[]
  preventDefault(): void
}
