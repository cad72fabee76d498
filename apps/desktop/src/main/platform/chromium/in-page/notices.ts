/** Types for the parts of a page's globals that this script uses. The process is compiled without the DOM types. */
interface Notice {
  addEventListener(event: string, run: () => void): void
  close(): void
}

export type NoticeOrder =
  { type: 'notice'; id: number; title: string; body: string } | { type: 'endNotice'; id: number }

export interface NoticeMessage {
  id: number
  event: 'show' | 'click' | 'close' | 'error'
}

/** Returns the function that shows and closes the notices of one document. */
export function createNoticeHandler(
  Notification: new (title: string, options: { body: string; icon: string }) => Notice,
  tell: (message: NoticeMessage) => void,
  icon: string,
): (order: NoticeOrder) => void {
  const notices = new Map<number, Notice>()
  return (order) => {
    const { id } = order
    if (order.type === 'endNotice') return notices.get(id)?.close()
    const notice = new Notification(order.title, { body: order.body, icon })
    notices.set(id, notice)
    notice.addEventListener('close', () => notices.delete(id))
    for (const event of ['show', 'click', 'close', 'error'] as const)
      notice.addEventListener(event, () => tell({ id, event }))
  }
}
