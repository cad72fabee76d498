/*
 * Connects the relay host to the account's cloud client and to the engine. Account, access token
 * and engine are looked up when the host asks for them, not when it is created, so it can be built
 * before sign-in or before the engine is ready.
 */
import {
  createDeviceSession,
  type DeviceEngine,
  type DeviceRegistry,
  exchangeRelayToken,
  type HostKeys,
  RelayHost,
} from '@pelmoria/relay'
import { authFunctionUrl } from './cloud/addresses'
import type { Fetch } from './cloud/http'
import type { CloudClient } from './cloud-client'

interface RelayHostOptions {
  cloud: CloudClient
  keys: HostKeys
  registry: DeviceRegistry
  appVersion: string
  engine(): DeviceEngine | undefined
  /** Called when the relay's state or the list of connected devices has changed. */
  changed(): void
  fetch: Fetch | undefined
  log(line: string): void
}

/** The relay host of the signed-in account. Paired devices use the engine through it. */
export const createRelayHost = ({ cloud, engine, changed, ...shared }: RelayHostOptions): RelayHost => {
  // The remaining options, `fetch` among them, are passed on to the host unchanged.
  const { auth, config } = cloud
  return new RelayHost({
    ...shared,
    relayOrigin: config.relayOrigin,
    identity: () =>
      auth.userId ? { userId: auth.userId, profileId: auth.userId, organizationId: '' } : null,
    async relayToken() {
      const accessToken = await auth.accessToken()
      if (!accessToken) throw new Error('signed_out')
      const { keys } = shared
      // Uses the cloud client's `fetch`, not the one from the options, so this request carries the
      // client header and its answer sets the cloud clock.
      return exchangeRelayToken({ authUrl: authFunctionUrl(config), accessToken, keys, fetch: cloud.fetch })
    },
    deviceSession(link) {
      // Read once per session, so a session keeps the engine that was there when it began.
      const ready = engine()
      if (!ready) throw new Error('engine_not_ready')
      return createDeviceSession({ engine: ready, ...link })
    },
    now: cloud.clock.now,
    onState: changed,
    onDevicesChanged: changed,
  })
}
