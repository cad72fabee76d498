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

/** An engine with its remote host, joined as the application joins them and not yet started. Ends with the test. */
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

  /** The next pairing request that the person is shown, which may wait for a poll. */
  const asked = (): Promise<PairingRequest> =>
    new Promise((resolve) =>
      engine.onEvent((event) => event.type === 'remote.pairing' && resolve(event.request)),
    )

  /** Starts, signs in and switches remote access on. Gives the PC's id. */
  const goOnline = async (): Promise<string> => {
    await host.start()
    await host.signIn()
    const pcId = await vi.waitUntil(() => host.pc().pcId, { interval: 5, timeout: 10_000 })
    await host.setEnabled(true)
    return pcId
  }

  const pair = async (phone: StandInPhone) => {
    const shown = asked()
    const { paired } = await phone.requestPairing(String(host.pc().pcId))
    host.answerPairing((await shown).id, true)
    return paired()
  }

  return { host, engine, call: engine.call, dataDir, events, log, asked, goOnline, pair }
}
