/*
 * Connects the watches of pages to the current live session and passes on what the session
 * reports. An entry in the map stands for one open watch, and a report counts only while its own
 * entry is still there, so a replaced or removed watch falls silent. An error ends its watch
 * before it is passed on.
 */
import { type LiveWatch, ROOMS_LIVE_UNAVAILABLE, type RoomLiveEvent } from '@pelmoria/contract'
import type { LiveSession, Stop } from './live-session'
import { shortError } from './store-connection'

const WATCH_MAX = 64

/** The open subscriptions of all pages. Their results are sent as events with the subscription's id. */
export class LiveWatches {
  private readonly open = new Map<string, { stop?: Stop }>()

  constructor(private readonly emit: (event: RoomLiveEvent) => void) {}

  /** Replaces an open subscription with the same id. */
  add(id: string, watch: LiveWatch, session: LiveSession | undefined): void {
    // Comes before the count, so replacing a watch works even when all 64 places are taken.
    this.remove(id)
    if (!session || this.open.size >= WATCH_MAX) {
      const error = session ? 'too_many_watches' : ROOMS_LIVE_UNAVAILABLE
      // Waits until the caller has returned, so the error does not arrive in the middle of its
      // call.
      queueMicrotask(() => this.emit({ kind: 'error', watch: id, error }))
      return
    }
    const entry: { stop?: Stop } = {}
    this.open.set(id, entry)
    // Compares the entry, not just the id, which a newer watch may have taken over.
    const isOpen = () => this.open.get(id) === entry
    entry.stop = subscribe(session, id, watch, (event) => {
      if (!isOpen()) return
      if (event.kind === 'error') this.remove(id)
      this.emit(event)
    })
    // An error during the call removed the entry before its stop function was known, so it is
    // called here.
    if (!isOpen()) entry.stop() // The subscription failed at once.
  }

  remove(id: string): void {
    const entry = this.open.get(id)
    this.open.delete(id)
    entry?.stop?.()
  }

  clear(): void {
    for (const id of [...this.open.keys()]) this.remove(id)
  }
}

const subscribe = (
  session: LiveSession,
  watch: string,
  what: LiveWatch,
  report: (event: RoomLiveEvent) => void,
): Stop => {
  const error = (cause: unknown) => report({ kind: 'error', watch, error: shortError(cause) })
  switch (what.what) {
    case 'messages':
      return session.subscribe(what.roomId, {
        batch: (messages) => report({ kind: 'batch', watch, messages }),
        left: () => report({ kind: 'left', watch }),
        error,
      })
    case 'typing':
      return session.onTyping(what.roomId, (userIds) => report({ kind: 'typing', watch, userIds }))
    case 'rooms':
      return session.onRooms((rooms) => report({ kind: 'rooms', watch, rooms }), error)
    case 'presence':
      return session.presence(what.userIds, (online) =>
        report({ kind: 'presence', watch, online: [...online] }),
      )
  }
}
