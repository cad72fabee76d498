import { createHook } from 'node:async_hooks'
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

/**
 * At its first use the library starts a statistics timer that sends nothing, renews itself for ever and cannot be
 * stopped later. Of the timers started then, only this one is unreferenced, so clear that.
 */
const startWithoutStatistics = (database: Database): void => {
  const timers: NodeJS.Timeout[] = []
  const hook = createHook({
    init(_id, type, _trigger, resource) {
      if (type === 'Timeout') timers.push(resource as NodeJS.Timeout)
    },
  }).enable()
  try {
    ref(database)
  } finally {
    hook.disable()
  }
  for (const timer of timers) if (!timer.hasRef()) clearTimeout(timer)
}

/** Who is online: each running client has an entry in the realtime database. */
export class StorePresence {
  private readonly ownPath: string

  constructor(
    private readonly database: Database,
    userId: string,
    clock: Clock,
  ) {
    startWithoutStatistics(database)
    this.ownPath = `presence/${userId}/${clientMessageId(clock.now()).replaceAll('-', '')}`
  }

  /**
   * Writes this client's entry after every connection. First tells the server to remove the entry when the connection
   * ends.
   */
  announce(onError: (error: unknown) => void, onBack: () => void): Stop {
    const own = ref(this.database, this.ownPath)
    let stopped = false
    let wasConnected = false
    const write = async () => {
      await onDisconnect(own).remove()
      if (!stopped) await set(own, { at: serverTimestamp(), kind: 'pc' })
    }
    const stop = onValue(ref(this.database, '.info/connected'), (connected) => {
      if (connected.val() !== true) return
      write().catch(onError)
      if (wasConnected) onBack()
      wasConnected = true
    })
    return () => {
      stopped = true
      stop()
    }
  }

  subscribe(userIds: string[], listener: (online: Set<string>) => void): Stop {
    const online = new Set<string>()
    const stops = userIds.map((id) =>
      onValue(
        ref(this.database, `presence/${id}`),
        (entries) => {
          if (entries.hasChildren()) online.add(id)
          else online.delete(id)
          listener(new Set(online))
        },
        () => {}, // A person whose presence may not be read counts as offline.
      ),
    )
    return () => {
      for (const stop of stops) stop()
    }
  }

  /**
   * Does not wait for the removal: without a network it stays pending, and the server then removes the entry itself.
   */
  leave(): void {
    remove(ref(this.database, this.ownPath)).catch(() => {})
    goOffline(this.database)
  }
}
