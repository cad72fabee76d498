import type { DeferredWrites, Log } from '../../core'
import type { Session } from '../session'
import { SESSION_TEXTS } from '../texts'

/** Tells each conversation at work that the disk is full, once until there has been room again. */
export const noteFullDisk = (writes: DeferredWrites, sessions: () => Session[], log: Log): void => {
  let told = new WeakSet<Session>()
  writes.onDeferred((first) => {
    if (first) told = new WeakSet()
    for (const session of sessions()) {
      if (told.has(session) || !(session.busy || session.busyNow)) continue
      told.add(session)
      // Not in the middle of the step that writes.
      Promise.resolve()
        .then(() => session.closed || session.post('system', SESSION_TEXTS.diskFull))
        .catch((error) => log('session.error', session.key, { event: 'disk-full', error: String(error) }))
    }
  })
}
