// Only this folder knows the vendor's client kit. It is loaded when a session starts.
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

/** A client of its own for one session. Its sign-in stays in memory. */
export const openStore = (config: StoreConfig, userId: string, clock: Clock, emulators?: Emulators) => {
  const { apiKey, projectId, databaseURL } = config
  const app = initializeApp(
    { apiKey, projectId, ...(databaseURL && { databaseURL }) },
    `rooms-${randomUUID()}`,
  )
  setLogLevel('silent') // it would print every dropped line; what matters reaches the callers as errors
  const auth = initializeAuth(app, { persistence: inMemoryPersistence })
  // By default the kit keeps every message and picture that it has ever seen: it never starts its own clearing.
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
    /** The store drops a sign-in that it can no longer renew. */
    onSignedOut: (listener: () => void): Stop => onAuthStateChanged(auth, (user) => user || listener()),
    network: (on: boolean): Promise<void> => (on ? enableNetwork(db) : disableNetwork(db)),
    async close(): Promise<void> {
      presence?.leave()
      // A stream that is just opening when the kit closes its channel spins for ever, and the whole process with it.
      // So none may begin any more, and one that has begun gets its moment.
      await disableNetwork(db).catch(() => {})
      await setImmediate()
      // Nothing can be done about a client that does not end properly.
      await signOut(auth).catch(() => {})
      await deleteApp(app).catch(() => {})
    },
  }
}
