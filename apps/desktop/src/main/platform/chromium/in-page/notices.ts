import type { NoticeOrder, Tell } from './messages'
import type { Notice, Page } from './page'

type Order = { data: NoticeOrder }

/** Returns the function that shows and closes the notices of one document. */
export function createNoticeHandler(
  Notification: Page['Notification'],
  tell: Tell,
  icon?: string,
): (order: Order) => void {
  const notices = new Map<number, Notice>()
  return ({ data }) => {
    const { id } = data
    if (data.type === 'endNotice') return notices.get(id)?.close()
    const notice = new Notification(data.title, { body: data.body, icon })
    notices.set(id, notice)
    notice.addEventListener('close', () => notices.delete(id))
    for (const event of ['show', 'click', 'close', 'error'] as const) {
      notice.addEventListener(event, () => tell({ type: 'notice', id, event }))
    }
  }
}

/**
 * Shows notices through a hidden frame of this origin, which is created for the first notice. If the frame does not
 * answer, the page shows them itself.
 */
export function noticesThroughFrame(
  page: Page,
  tell: Tell,
  origin: string,
  show: typeof createNoticeHandler,
) {
  let sender: Promise<(order: Order) => void> | undefined

  /** The frame first answers whether it may show notices. Afterwards it sends their events. */
  const openFrame = () =>
    new Promise<(order: Order) => void>((resolve) => {
      const showInPage = () => resolve(show(page.Notification, tell))
      setTimeout(showInPage, 5000) // has no effect once the frame has answered
      const { port1, port2 } = new page.MessageChannel()
      port1.onmessage = ({ data }) => {
        if (data === true) resolve((order) => port1.postMessage(order.data))
        else if (data === false) showInPage()
        else tell(data)
      }
      const frame = Object.assign(page.document.createElement('iframe'), {
        src: `${origin}/`,
        onload: () => frame.contentWindow.postMessage(null, origin, [port2]),
      })
      // In a closed shadow tree, where neither the page nor its other frames can find the frame.
      const holder = Object.assign(page.document.createElement('div'), { hidden: true })
      holder.attachShadow({ mode: 'closed' }).append(frame)
      page.document.body.append(holder)
    })

  return (data: NoticeOrder): void => {
    sender ??= openFrame()
    sender.then((pass) => pass({ data })).catch(() => tell({ type: 'notice', id: data.id, event: 'error' }))
  }
}
