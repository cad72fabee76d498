/*
 * Builds a working host for tests from a cloud, a temporary folder for its files and a scripted
 * engine. `pair` creates the demand that makes the host connect, waits until it is online and
 * turns a new invite into the data of a phone. What the host reports by default lands in `states`
 * and `log`, which the caller can read. Callers must end with `close`, which stops the host before
 * its cloud and folder go away.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { startCloud } from '@pelmoria/stand-ins/cloud'
import { createPhone, type PairedPhone } from '@pelmoria/stand-ins/phone'
import {
  createDeviceSession,
  DeviceRegistry,
  exchangeRelayToken,
  loadOrCreateHostKeys,
  RelayHost,
  type RelayHostDeps,
} from '../src'
import { scriptedEngine } from './scripted-engine'

/**
 * A relay host with a scripted engine, signed in to its own stand-in cloud. It has no demand yet, so it does not
 * connect.
 */
export const startHostedPc = async (changes: Partial<RelayHostDeps> = {}) => {
  const cloud = await startCloud()
  const folder = await mkdtemp(path.join(tmpdir(), 'pelmoria-host-'))
  const registryFile = path.join(folder, 'relay-devices.json')
  const registry = new DeviceRegistry(registryFile)
  const keys = await loadOrCreateHostKeys(path.join(folder, 'relay-host-key.json'))
  const { relayOrigin } = cloud.config
  const engine = scriptedEngine()
  const states: string[] = []
  const log: string[] = []
  const userId = () => cloud.accounts.user().userId

  // `changes` is spread last, so a test can replace any of these. A replaced `onState` or `log` no
  // longer fills the arrays above.
  const deps: RelayHostDeps = {
    relayOrigin,
    keys,
    registry,
    appVersion: '1.0.0',
    identity: () => ({ userId: userId(), profileId: userId(), organizationId: '' }),
    // Each call takes a new session, so an access token that has expired is not used again.
    relayToken: () =>
      exchangeRelayToken({
        authUrl: `${cloud.url}/functions/v1/pelmoria-auth`,
        accessToken: cloud.accounts.session().accessToken,
        keys,
      }),
    deviceSession: (link) => createDeviceSession({ engine, ...link }),
    onState: (state) => states.push(state),
    onDevicesChanged: () => {},
    log: (line) => log.push(line),
    retryDelayMs: () => 20,
    ...changes,
  }
  const host = new RelayHost(deps)

  /** Pairs a phone, as if the person had allowed it; returns what the phone stores. */
  const pair = async (owner = userId()): Promise<PairedPhone> => {
    const { device, token } = registry.add('휴대폰', owner)
    // Must come before `online()`, since the host does not connect without demand.
    host.setDemand('devices', true)
    const { control } = await host.online()
    const { inviteToken } = await control.createInvite(device.id)
    // Only the pairing demand is withdrawn. The `devices` demand stays on after pairing.
    host.setDemand('pairing', false)
    return {
      relayOrigin,
      relayHostId: keys.relayHostId,
      hostPublicKeyB64: keys.publicKeyB64,
      relayDeviceId: device.id,
      deviceToken: token,
      relayToken: inviteToken,
    }
  }

  const close = async () => {
    host.stop()
    await cloud.close()
    // Without `force` this rejects if the folder is already gone, so call `close` only once.
    await rm(folder, { recursive: true })
  }

  return {
    cloud,
    relay: cloud.relay,
    phone: createPhone(cloud),
    deps,
    host,
    registry,
    registryFile,
    engine,
    states,
    log,
    pair,
    close,
  }
}
