import type { NoticeOptions } from '../desktop-platform'
import type { BrowserWindow } from './browser-window'

/** The application's own notices, which one of its windows shows through the browser. */
export class PageNotices {
  private lastId = 0
  private readonly shown = new Map<number, NoticeOptions>()

  /** Returns a function that closes the notice. */
  show(window: BrowserWindow, options: NoticeOptions): () => void {
    const id = ++this.lastId
    this.shown.set(id, options)
    window.sendToPage({ type: 'notice', id, title: options.title, body: options.body })
    return () => window.sendToPage({ type: 'endNotice', id })
  }

  handleEvent(id: number, event: 'show' | 'click' | 'close' | 'error'): void {
    const notice = this.shown.get(id)
    if (event === 'close' || event === 'error') this.shown.delete(id)
    if (event === 'show') notice?.show?.()
    if (event === 'click') notice?.click?.()
    if (event === 'close') notice?.close?.()
    if (event === 'error') notice?.fail?.()
  }
}
