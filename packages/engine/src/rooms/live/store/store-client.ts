// Only this folder uses the vendor's client library, which is loaded when a session starts.
import { randomUUID } from 'node:crypto'
import { setImmediate } from 'node:timers/promises'
import { deleteApp, initializeApp } from '@firebase/app'
import {
  connectAuthEmulator,
  initializeAuth,
  inMemoryPersistence,
  onAuthStateChanged,
  signInWithCustomToken,
  signOut,
} from '@firebase/auth'
import { connectDatabaseEmulator, getDatabase } from '@firebase/database'
import {
  connectFirestoreEmulator,
  disableNetwork,
  enableNetwork,
  initializeFirestore,
  memoryEagerGarbageCollector,
  memoryLocalCache,
  setLogLevel,
} from '@firebase/firestore'
import type { Clock } from '../../../core'
import type { Emulators, Stop, StoreConfig } from '../live-session'
import { StoreMessages } from './store-messages'
import { StorePresence } from './store-presence'
import { StoreRooms } from './store-rooms'

export type StoreClient = ReturnType<typeof openStore>

const hostAndPort = (address: string): [string, number] => {
  const { hostname, port } = new URL(`http://${address}`)
  return [hostname, Number(port)]
}

/** Creates a separate client for one session. Its sign-in is kept in memory only. */
export const openStore = (config: StoreConfig, userId: string, clock: Clock, emulators?: Emulators) => {
  const { apiKey, projectId, databaseURL } = config
  const app = initializeApp(
    { apiKey, projectId, ...(databaseURL && { databaseURL }) },
    `rooms-${randomUUID()}`,
  )
  setLogLevel('silent') // The library would print every lost connection. Errors that matter reach the callers.
  const auth = initializeAuth(app, { persistence: inMemoryPersistence })
  // By default the library caches every message and picture for ever, since its own cleanup never starts.
  const garbageCollector = memoryEagerGarbageCollector()
  const db = initializeFirestore(app, { localCache: memoryLocalCache({ garbageCollector }) })
  const database = databaseURL ? getDatabase(app) : undefined
  if (emulators) {
    connectAuthEmulator(auth, `http://${emulators.auth}`, { disableWarnings: true })
    connectFirestoreEmulator(db, ...hostAndPort(emulators.store))
    if (database) connectDatabaseEmulator(database, ...hostAndPort(emulators.database))
  }
  const presence = database && new StorePresence(database, userId, clock)

  return {
    messages: new StoreMessages(db, userId, clock),
    rooms: new StoreRooms(db, userId, clock),
    presence,
    async signIn(token: string): Promise<void> {
      const { user } = await signInWithCustomToken(auth, token)
      const { claims } = await user.getIdTokenResult()
      if (claims.pelmoria_uid !== userId) throw new Error('no pelmoria_uid claim')
    },
    /** Called when the store can no longer renew the sign-in. */
    onSignedOut: (listener: () => void): Stop => onAuthStateChanged(auth, (user) => user || listener()),
    network: (on: boolean): Promise<void> => (on ? enableNetwork(db) : disableNetwork(db)),
    async close(): Promise<void> {
      presence?.leave()
      // If a stream is just opening when the library closes its connection, it loops for ever and blocks the process.
      // So prevent new streams, and let an open one finish its start.
      await disableNetwork(db).catch(() => {})
      await setImmediate()
      // Ignored: nothing can be done about a client that does not close properly.
      await signOut(auth).catch(() => {})
      await deleteApp(app).catch(() => {})
    },
  }
}
