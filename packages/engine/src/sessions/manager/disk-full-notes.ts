import type { DeferredWrites, Log } from '../../core'
import type { Session } from '../session'
import { SESSION_TEXTS } from '../texts'

/** Posts a message about the full disk in each busy conversation, once for each time that the disk is full. */
export const reportFullDisk = (writes: DeferredWrites, sessions: () => Session[], log: Log): void => {
  let notified = new WeakSet<Session>()
  writes.onDeferred((first) => {
    if (first) notified = new WeakSet()
    for (const session of sessions()) {
      if (notified.has(session) || !(session.busy || session.busyNow)) continue
      notified.add(session)
      // Posted in a microtask, since the failed write may be in the middle of a step.
      Promise.resolve()
        .then(() => session.closed || session.post('system', SESSION_TEXTS.diskFull))
        .catch((error) => log('session.error', session.key, { event: 'disk-full', error: String(error) }))
    }
  })
}
