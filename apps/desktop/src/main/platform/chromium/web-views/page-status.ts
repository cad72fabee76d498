import { setTimeout as pause } from 'node:timers/promises'
import { originOf, type PageQuestion } from '@pelmoria/contract'
import { Listeners } from '@pelmoria/engine/basics'
import type { PageEvent } from '../../web-views'
import { PAGE_HOSTS } from '../page-hosts'
import { LEAVE_QUESTION, TITLE_BINDING } from './site-guard'
import type { Surface } from './surface'

/** Whether this is the blank page with which a surface starts. */
const isBlank = (url: string) =>
  url.startsWith('about:blank') || url.startsWith(`http://${PAGE_HOSTS.framed}/`)

/** The id of the latest dialog that a page opened, such as "confirm". Ids are unique across all pages. */
let lastQuestion = 0

/** The state of a view's page. Updated by the browser's events, so that it can be read synchronously. */
export class PageStatus {
  url = ''
  title = ''
  loading = false
  /** True from the start of a navigation until the next page replaces this one or loading stops. */
  leaving = false
  /** Ids of the neighbouring history entries. */
  previous: number | undefined
  next: number | undefined
  question: PageQuestion | null = null
  readonly events = new Listeners<[PageEvent, url: string]>()
  private surface: Surface | undefined

  attach(surface: Surface): void {
    this.surface = surface
    const { id, session } = surface
    let onStartPage = true
    const on: typeof session.on = (event, run) =>
      session.on(event, (params) => this.surface === surface && run(params))
    const recordNavigation = (event: PageEvent, url: string) => {
      this.url = isBlank(url) ? '' : url
      this.emit(event)
      void this.readHistory()
    }

    on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
      if (frameId !== id || /sameDocument$/i.test(navigationType)) return
      this.leaving = true
      this.emit('started', url)
    })
    on('Page.frameNavigated', ({ frame, type }) => {
      if (frame.id !== id || (onStartPage && isBlank(frame.url))) return
      onStartPage = false
      this.leaving = false
      if (type === 'Navigation') this.title = ''
      recordNavigation('committed', frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? ''))
      if (type === 'Navigation') return
      // A page restored from the back/forward cache fires no load events.
      this.emit('dom-ready')
      this.emit('loaded')
    })
    on(
      'Page.navigatedWithinDocument',
      ({ frameId, url }) => frameId === id && recordNavigation('within-document', url),
    )
    on('Page.domContentEventFired', () => onStartPage || this.emit('dom-ready'))
    on('Page.loadEventFired', () => onStartPage || this.emit('loaded'))
    on('Page.frameStartedLoading', ({ frameId }) => frameId === id && this.change({ loading: true }))
    on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId !== id) return
      this.leaving = false
      this.change({ loading: false })
    })
    on(
      'Runtime.bindingCalled',
      ({ name, payload }) => name === TITLE_BINDING && this.change({ title: payload }),
    )
    on('Page.javascriptDialogOpening', ({ type, url, message, defaultPrompt = '' }) => {
      const site = originOf(url) ?? ''
      const asked =
        message === LEAVE_QUESTION
          ? ({ kind: 'beforeunload', message: '' } as const)
          : { kind: type, message }
      this.change({ question: { id: ++lastQuestion, ...asked, site, suggested: defaultPrompt } })
    })
    on('Page.javascriptDialogClosed', () => this.change({ question: null }))
  }

  /** Reports the page that a pop-up may have loaded before we listened to its events. */
  async reportLoadedPage(): Promise<void> {
    const history = await this.surface?.session.send('Page.getNavigationHistory')
    const { url = '', title = '' } = history?.entries[history.currentIndex] ?? {}
    if (isBlank(url) || url === this.url || !url) return
    Object.assign(this, { url, title, loading: false })
    for (const event of ['committed', 'dom-ready', 'loaded'] as const) this.emit(event)
  }

  /** Called when the page is gone. Keeps its address and title, since it may be opened again. */
  detach(): void {
    this.surface = undefined
    this.leaving = false
    this.change({ loading: false, previous: undefined, next: undefined, question: null })
  }

  change(to: Partial<Pick<PageStatus, 'title' | 'loading' | 'previous' | 'next' | 'question'>>): void {
    if (Object.entries(to).every(([name, value]) => this[name as keyof typeof to] === value)) return
    Object.assign(this, to)
    this.emit('changed')
  }

  emit(event: PageEvent, url = this.url): void {
    this.events.emit(event, url)
  }

  /** Resolves when nothing is loading. */
  async settled(): Promise<void> {
    while (this.loading) {
      await new Promise<void>((resolve) => {
        const stop = this.events.add(() => resolve(stop()))
      })
    }
    await this.readHistory()
  }

  private async readHistory(): Promise<void> {
    const { surface } = this
    // The browser refuses this call for a moment while one document replaces another, so retry.
    for (let tries = 0; surface && surface === this.surface && tries < 40; tries++) {
      const history = await surface.session.send('Page.getNavigationHistory').catch(() => pause(25))
      if (!history || surface !== this.surface) continue
      const { entries, currentIndex } = history
      const [previous, next] = [entries[currentIndex - 1], entries[currentIndex + 1]]
      const isAfterBlank = previous && isBlank(previous.url)
      // A page may close itself only if it is the first in its history, so remove the blank page before it. If that
      // fails, the page cannot close itself.
      if (isAfterBlank && entries.length === 2)
        surface.session.send('Page.resetNavigationHistory').catch(() => {})
      return this.change({ previous: isAfterBlank ? undefined : previous?.id, next: next?.id })
    }
  }
}
