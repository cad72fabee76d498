import {
  type Database,
  goOffline,
  onDisconnect,
  onValue,
  ref,
  remove,
  serverTimestamp,
  set,
} from '@firebase/database'
import { clientMessageId } from '@pelmoria/contract'
import type { Clock } from '../../../core'
import type { Stop } from '../live-session'

/** Who is online: each running client has an entry in the realtime database. */
export class StorePresence {
  private readonly ownPath: string

  constructor(
    private readonly database: Database,
    userId: string,
    clock: Clock,
  ) {
    this.ownPath = `presence/${userId}/${clientMessageId(clock.now()).replaceAll('-', '')}`
  }

  /** Writes the own entry on every connection, once the server knows to remove it when that one drops. */
  announce(onError: (error: unknown) => void): Stop {
    const own = ref(this.database, this.ownPath)
    let stopped = false
    const write = async () => {
      await onDisconnect(own).remove()
      if (!stopped) await set(own, { at: serverTimestamp(), kind: 'pc' })
    }
    const stop = onValue(ref(this.database, '.info/connected'), (connected) => {
      if (connected.val() === true) write().catch(onError)
    })
    return () => {
      stopped = true
      stop()
    }
  }

  follow(userIds: string[], listener: (online: Set<string>) => void): Stop {
    const online = new Set<string>()
    const stops = userIds.map((id) =>
      onValue(
        ref(this.database, `presence/${id}`),
        (entries) => {
          if (entries.hasChildren()) online.add(id)
          else online.delete(id)
          listener(new Set(online))
        },
        () => {}, // someone whose presence may not be read counts as away
      ),
    )
    return () => {
      for (const stop of stops) stop()
    }
  }

  /** The removal is not waited for: without a network it never settles, and the server then removes the entry itself. */
  leave(): void {
    remove(ref(this.database, this.ownPath)).catch(() => {})
    goOffline(this.database)
  }
}
