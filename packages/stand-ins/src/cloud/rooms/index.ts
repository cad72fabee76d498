// The services for team rooms: document store with its sign-in, realtime database and object storage.
import { listen } from '../../listen'
import type { CloudState, Functions } from '../state'
import { startStorage } from './object-storage'
import { startPresence } from './presence-server'
import { RoomDirectory } from './room-directory'
import type { AllRoomFunctions } from './room-handlers'
import { startStore } from './store-server'
import { storeSignInRoutes } from './store-sign-in'

export const startRooms = async (state: CloudState, functions: Functions) => {
  const { rooms: data, accounts, changes, traffic, settings } = state
  const directory = new RoomDirectory(state)
  const signIn = traffic.serve(storeSignInRoutes(data))
  const [signInUrl, store, presence, storage] = await Promise.all([
    listen(signIn),
    startStore(data.documents),
    startPresence(data.documents.now),
    startStorage(data, settings.secureStorage),
  ])
  data.storageOrigin = storage.origin

  // Clients without live rooms learn of a new message through the change stream, whoever wrote it.
  data.documents.onCommit((paths) => {
    const roomId = paths.find((path) => path.includes('/messages/'))?.split('/')[1]
    if (roomId) changes.send({ t: 'messages', op: 'INSERT', room_id: roomId }, directory.memberIds(roomId))
  })

  /** Calls a room function as the person with this address, without a network request. */
  const call = <F extends keyof AllRoomFunctions>(
    email: string,
    fn: F,
    args: Parameters<AllRoomFunctions[F]>[0],
  ) => functions[fn]?.({ ...args }, accounts.user(email)) as ReturnType<AllRoomFunctions[F]>

  const emulators = { auth: new URL(signInUrl).host, store: store.host, database: presence.host }
  return {
    config: { roomStorageOrigin: storage.origin, roomEmulators: emulators },
    env: {
      PELMORIA_ROOM_STORAGE_ORIGIN: storage.origin,
      PELMORIA_ROOM_EMULATORS: Object.values(emulators).join(),
      // The realtime database's client ignores NO_PROXY, so with a proxy everybody would appear offline.
      HTTP_PROXY: '',
      ...storage.env,
    },
    servers: [signIn, presence.server, storage.server],
    shutDown(): void {
      void presence.drop()
      store.close()
    },
    /** For tests and the demo. */
    rooms: {
      ...data,
      call,
      /** Creates a room with these members; returns its id. */
      create(name: string, ...emails: string[]): string {
        const { id } = directory.create({ name })
        for (const email of emails) directory.setMember(id, accounts.user(email).userId, true)
        return id
      },
      /** All messages of a room, oldest first. */
      messages: (roomId: string) => directory.messages(roomId, Infinity),
      online: presence.online,
      nextWrite: store.nextWrite,
      setStoreOffline: store.setOffline,
      dropPresence: presence.drop,
      /** Closes every stream of the store and invalidates its refresh tokens, so that clients must sign in again. */
      expireSignIns(): void {
        data.refreshTokens.revoke()
        store.refuseTokens()
      },
    },
  }
}
