import type { NoticeOptions } from '../desktop-platform'
import type { DevTools, Session } from './devtools'
import { createNoticeHandler, type NoticeMessage, type NoticeOrder } from './in-page/notices'

/**
 * The browser shows the page's host above each notice. For an installed app that is a row of random letters, so a hidden
 * page whose host is our name shows the notices. The host exists only there. A permission for our windows would also
 * count for every website that they embed.
 */
const ORIGIN = 'https://pelmoria'

const TELL = 'tellNotice'

const noticePage = (icon: Uint8Array): string => `<!doctype html><script>
  const icon = 'data:image/png;base64,${Buffer.from(icon).toString('base64')}'
  handleOrder = (${createNoticeHandler})(Notification, (message) => ${TELL}(JSON.stringify(message)), icon)
</script>`

/** The application's own notices, where only the browser can show them. */
export class PageNotices {
  private lastId = 0
  private readonly shown = new Map<number, NoticeOptions>()
  /** The hidden page, and the connection to the browser that runs it. */
  private page: { devtools: DevTools; session: Promise<Session> } | undefined

  constructor(private readonly icon: Uint8Array) {}

  /** Returns a function that closes the notice. */
  async show(devtools: DevTools, options: NoticeOptions): Promise<() => void> {
    if (this.page?.devtools !== devtools) this.page = { devtools, session: this.openPage(devtools) }
    const { session } = this.page
    const send = async (order: NoticeOrder) =>
      (await session).send('Runtime.evaluate', { expression: `handleOrder(${JSON.stringify(order)})` })
    const id = ++this.lastId
    this.shown.set(id, options)
    try {
      await send({ type: 'notice', id, title: options.title, body: options.body })
    } catch (error) {
      this.shown.delete(id)
      this.page = undefined // The next notice gets a new page.
      throw error
    }
    return () => void send({ type: 'endNotice', id }).catch(() => {}) // the browser has ended
  }

  private async openPage(devtools: DevTools): Promise<Session> {
    const { browser } = devtools
    await browser.send('Browser.setPermission', {
      origin: ORIGIN,
      permission: { name: 'notifications' },
      setting: 'granted',
    })
    const { targetId } = await browser.send('Target.createTarget', { url: 'about:blank', hidden: true })
    const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
    const session = devtools.session(sessionId)
    session.on('Runtime.bindingCalled', ({ payload }) => this.handleEvent(JSON.parse(payload)))
    session.on('Fetch.requestPaused', ({ requestId }) => {
      const responseHeaders = [{ name: 'content-type', value: 'text/html; charset=utf-8' }]
      const body = Buffer.from(noticePage(this.icon)).toString('base64')
      session
        .send('Fetch.fulfillRequest', { requestId, responseCode: 200, responseHeaders, body })
        .catch(() => {}) // the browser has ended
    })
    await session.send('Runtime.enable')
    await session.send('Runtime.addBinding', { name: TELL })
    await session.send('Fetch.enable')
    await session.send('Page.enable')
    const loaded = new Promise((resolve) => session.on('Page.loadEventFired', resolve))
    await session.send('Page.navigate', { url: `${ORIGIN}/` })
    await loaded
    return session
  }

  private handleEvent({ id, event }: NoticeMessage): void {
    const notice = this.shown.get(id)
    if (event === 'close' || event === 'error') this.shown.delete(id)
    if (event === 'show') notice?.show?.()
    if (event === 'click') notice?.click?.()
    if (event === 'close') notice?.close?.()
    if (event === 'error') notice?.fail?.()
  }
}
