/*
 * Wires the account's cloud connection into two room services. The live service comes first,
 * because the server takes it as an argument and also listens to its signals. Both read the
 * account's id through the same function at the time of use, not when they are created.
 */
import { createRoomLive, createRoomServer } from '@pelmoria/engine'
import { authFunctionUrl } from '../cloud/addresses'
import type { CloudClient } from '../cloud-client'
import { clientConfig, firestoreToken, roomFilesCall } from './room-calls'

/** Creates the account's room server and its live service. Neither does anything until its `refresh` is called. */
export const createRooms = (cloud: CloudClient, pcId: () => string | null, log: (line: string) => void) => {
  const { config, auth, fetch, rpc, changes, linkGithub } = cloud
  const { apiUrl, roomStorageOrigin: origin } = config
  const userId = () => auth.userId

  const live = createRoomLive({
    userId,
    config: clientConfig(apiUrl, fetch),
    token: firestoreToken(authFunctionUrl(config), auth, fetch),
    files: origin ? { call: roomFilesCall(apiUrl, auth, fetch), origin } : undefined,
    emulators: config.roomEmulators,
    log: (line) => log(`rooms live: ${line}`),
  })
  live.onLive((on) => changes.roomsLive(on))

  const server = createRoomServer({
    rpc,
    userId,
    pcId,
    live,
    linkGithub,
    realtime: (listener) => {
      // A listener hears two sources, so the function returned here has to stop both
      // subscriptions.
      const stops = [changes.onRooms(listener), live.onSignal(listener)]
      return () => {
        for (const stop of stops) stop()
      }
    },
  })
  return { server, live }
}
