/*
 * Links each request to its open notification by id: `waiting` stores the handle that `show`
 * returns, and `done` uses it to close the notification, so both need the same id.
 */
import type { NoticeTarget } from '@pelmoria/contract'
import { createNewIdTest } from './latest'
import { cutText } from './notice-text'
import type { Notice, ShownNotice } from './system-notices'
import type { PendingWait } from './wait'

const TITLE_MAX = 60

interface WaitNotifyOptions {
  enabled(): boolean
  looking(target: NoticeTarget): boolean
  show(notice: Notice): ShownNotice
}

/** Shows one system notification for each pending request, and closes it when the request is answered. */
export const createWaitNotify = ({ enabled, looking, show }: WaitNotifyOptions) => {
  const isNew = createNewIdTest()
  const shown = new Map<string, ShownNotice>()

  return {
    waiting: ({ id, title, body, target }: PendingWait): void => {
      // A request skipped here gets no entry in `shown`, so its later `done` does nothing.
      if (!isNew(id) || !enabled() || looking(target)) return
      shown.set(id, show({ title: cutText(title, TITLE_MAX), body, target }))
    },
    done: (id: string): void => {
      shown.get(id)?.close()
      shown.delete(id)
    },
  }
}
