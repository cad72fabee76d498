/*
 * Runs `NetworkSync` against a test cloud and one computer of a test team network. A sync reads
 * the daemon's endpoint, gets a signed proof for it from the cloud, hands that to the daemon, then
 * asks the daemon for its link and stores it in the cloud. The tests observe this from three
 * sides: the daemon's calls, the cloud's requests and the event log.
 */
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { teamNetwork } from '@pelmoria/engine/testing/team-network'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { expect, onTestFinished } from 'vitest'
import { holdAnswer, testCloud } from '../../../../test/support/test-cloud'
import { networkProofUrl } from '../cloud/addresses'
import { nextRpc } from '../cloud/rest'
import { NetworkSync } from './network-sync'

const test = testWith('/bin/sh')

/**
 * A given `bin` replaces the daemon's program, which lets a test choose what the endpoint command
 * prints.
 */
const open = async (bin?: string) => {
  const cloud = await testCloud()
  const [computer] = await teamNetwork({ team: 'bakery' })
  const { userId, accessToken } = cloud.accounts.session()
  // A plain object that the sync keeps a reference to, so a test can change the account by
  // assigning `userId`.
  const auth = { userId, accessToken: async () => accessToken, refresh: async () => null }
  const events: object[] = []
  const sync = new NetworkSync({
    places: { ...computer.places, ...(bin && { bin }) },
    proofUrl: networkProofUrl(cloud.config),
    auth,
    rpc: nextRpc(cloud.config, auth),
    fetch: undefined,
    event: (kind, detail) => events.push({ kind, ...detail }),
  })
  onTestFinished(() => sync.stop())
  return { cloud, computer, auth, events, sync, puts: () => cloud.traffic.received('network_link_put') }
}

test('the daemon gets its proof and the cloud the ticket; requests during a sync cause one more', async () => {
  const { computer, events, sync, puts } = await open()
  // The first call starts a sync, and the two made while it runs are merged into one more. That
  // makes two link calls for three requests.
  await Promise.all([sync.sync(), sync.sync(), sync.sync()])
  await expect
    .poll(() => computer.calls.filter(({ op }) => op === 'link'), { timeout: 15_000 })
    .toHaveLength(2)
  expect(events).toEqual(Array(2).fill({ kind: 'network.proof', step: 'attached', said: 'linked' }))
  const { endpoint } = computer.daemon
  // Both syncs obtained the same link, but it was stored only once.
  expect(puts().map(({ body }) => body)).toEqual([{ endpoint, link: `standin:bakery:${endpoint}` }])
})

test('a sync stores nothing with an account that signed in meanwhile', async () => {
  const { cloud, auth, sync, puts } = await open()
  // Holding the proof's answer stops the sync halfway, so the account changes between its start
  // and the point where it would store the link.
  const held = holdAnswer(cloud, '/proof')
  const syncing = sync.sync()
  await held.requestArrived()
  auth.userId = 'another'
  held.release()
  await syncing
  expect(puts()).toEqual([])
})

test('every failed step is a row of the event log', async () => {
  const { cloud, computer, events, sync } = await open()
  // The 500 fails while the step is still "fetch". The 200 has no proof in its body, which is
  // reported as the step "response".
  for (const status of [500, 200]) {
    cloud.traffic.next('/proof', { status })
    await sync.sync()
  }
  // Both operations fail in the same sync and give a row each, so a refused proof does not keep
  // the sync from asking for the link.
  computer.set({ fail: { proof: 'bad signature', link: 'no ticket' } })
  await sync.sync()
  expect(events).toEqual([
    { kind: 'network.proof.failed', step: 'fetch', said: 'HTTP 500' },
    { kind: 'network.proof.failed', step: 'response', said: 'no proof in the answer' },
    { kind: 'network.proof.failed', step: 'daemon', said: 'bad signature' },
    { kind: 'network.team.failed', said: 'no ticket' },
  ])

  const bin = path.join(tempFolder(), 'daemon')
  // The output has the 64 characters of an endpoint id, but only digits and lower-case a to f are
  // accepted. It is refused before the cloud is asked for a proof.
  writeFileSync(bin, `#!/bin/sh\necho ${'A'.repeat(64)}\n`, { mode: 0o700 })
  const other = await open(bin)
  await other.sync.sync()
  expect(other.events).toEqual([
    { kind: 'network.proof.failed', step: 'endpoint', said: 'not an endpoint id' },
  ])
})
