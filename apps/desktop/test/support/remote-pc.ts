import { setTimeout as sleep } from 'node:timers/promises'
import type { EngineEvent, PairingRequest } from '@pelmoria/contract'
import type { EngineWorld } from '@pelmoria/engine'
import { openEngine } from '@pelmoria/engine/testing/open-engine'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { type StandInCloud, standInBrowser } from '@pelmoria/stand-ins/cloud'
import type { StandInPhone } from '@pelmoria/stand-ins/phone'
import { onTestFinished, vi } from 'vitest'
import { createRemoteHost } from '../../src/main/remote/remote-host'

const PAUSE_MS = 20

interface Options {
  pcName?: string
  dataDir?: string
  world?: Partial<EngineWorld>
}

/** An engine with its remote host, connected as in the application but not started yet. It stops after the test. */
export const remotePc = (
  cloud: StandInCloud,
  { pcName = 'desk', dataDir = tempFolder(), world }: Options = {},
) => {
  const log: string[] = []
  const host = createRemoteHost({
    dataDir,
    config: cloud.config,
    openUrl: standInBrowser(),
    appVersion: '1.2.3',
    pcName,
    log: (line) => log.push(line),
    pace: { inboxMs: PAUSE_MS, sleep: () => sleep(PAUSE_MS), retryDelayMs: () => PAUSE_MS },
  })
  const engine = openEngine(dataDir, {
    ...world,
    remoteHost: host,
    roomServer: host.rooms,
    pcJobs: host.pcJobs,
  })
  host.setEngine(engine)
  onTestFinished(() => host.stop())
  const events: EngineEvent[] = []
  engine.onEvent((event) => events.push(event))

  /** Resolves with the next pairing request that the person is shown. It may arrive only with the next poll. */
  const nextPairingRequest = (): Promise<PairingRequest> =>
    new Promise((resolve) =>
      engine.onEvent((event) => event.type === 'remote.pairing' && resolve(event.request)),
    )

  /** Starts the host, signs in and switches remote access on. Returns the PC's id. */
  const goOnline = async (): Promise<string> => {
    await host.start()
    await host.signIn()
    const pcId = await vi.waitUntil(() => host.pc().pcId, { interval: 5, timeout: 10_000 })
    await host.setEnabled(true)
    return pcId
  }

  const pair = async (phone: StandInPhone) => {
    const shown = nextPairingRequest()
    const { paired } = await phone.requestPairing(String(host.pc().pcId))
    host.answerPairing((await shown).id, true)
    return paired()
  }

  return { host, engine, call: engine.call, dataDir, events, log, nextPairingRequest, goOnline, pair }
}
