/*
 * Runs a whole cloud client against a test cloud that records its requests and can be told what to
 * answer. The tests go through the client's public parts, so header, token refresh, account check
 * and change stream are exercised in the combination that `createCloudClient` builds. Queued
 * answers and revoked tokens must be set up before the call they are meant for, and the traffic
 * log is shared by all calls of a test.
 */
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { INVALID_GITHUB_TOKEN, standInBrowser } from '@pelmoria/stand-ins/cloud'
import { expect, onTestFinished, test, vi } from 'vitest'
import { holdAnswer, testCloud } from '../../../test/support/test-cloud'
import { createCloudClient } from './cloud-client'

const PATIENT = { timeout: 10_000 }

/**
 * Writes the session file before the client is created, so each test starts signed in without a
 * browser.
 */
const open = async (appVersion = '1.2.3') => {
  const cloud = await testCloud()
  const dataDir = tempFolder()
  writeFileSync(path.join(dataDir, 'pelmoria-session.json'), JSON.stringify(cloud.accounts.session()))
  const onUpdateRequired = vi.fn()
  const { config, traffic } = cloud
  const client = createCloudClient({
    dataDir,
    config,
    appVersion,
    openUrl: standInBrowser(),
    onUpdateRequired,
  })
  onTestFinished(() => client.changes.stop())
  // Empties the log while reading it, so each call lists only the requests since the previous one.
  // Only the last path segment stays: "/rest/v1/rpc/push_self" becomes "push_self".
  const takeRequestedPaths = () => traffic.requests.splice(0).map(({ path }) => path.split('/').at(-1))
  return { cloud, traffic, takeRequestedPaths, onUpdateRequired, ...client }
}

test.each([
  ['1.2.3', 'pc/1.2.3'],
  ['1.2', undefined],
  ['1.2.3-beta', undefined],
  ['12345.0.0', undefined],
])('version %s sends the client header %s, and only to the API', async (version, header) => {
  const { cloud, traffic, rpc, fetch, onUpdateRequired } = await open(version)
  traffic.next('push_self', { status: 426 })
  await expect(rpc('push_self', {})).rejects.toMatchObject({ status: 426, message: 'rpc_426' })
  traffic.next('assign', { status: 426 })
  await fetch(`${cloud.relay.origin}/v1/assign`)
  // The second request goes to the relay's origin, which is outside `apiUrl`, so it passes through
  // without the header. For the same reason its 426 is not reported, and the callback below runs
  // once for two such answers.
  expect(traffic.requests.map(({ headers }) => headers['x-pelmoria-client'])).toEqual([header, undefined])
  expect(onUpdateRequired).toHaveBeenCalledOnce()
})

test('a refused token is refreshed once, and a refusal keeps its code and message', async () => {
  const { cloud, traffic, takeRequestedPaths, rpc, select } = await open()
  // The client still holds this token, so its first request gets a 401 and is repeated with the
  // refreshed one.
  cloud.accounts.accessTokens.revoke()
  expect(await rpc('push_self', {})).toBeUndefined()
  expect(takeRequestedPaths()).toEqual(['push_self', 'refresh', 'push_self'])

  // Two refusals are queued because the first only leads to a refresh. The second one is final,
  // and since it brings no message, the error is named after the operation and status:
  // "select_401".
  traffic.next('/pcs', { status: 401 })
  traffic.next('/pcs', { status: 401 })
  await expect(select('pcs', 'id, name')).rejects.toMatchObject({ status: 401, message: 'select_401' })
  expect(traffic.requests[0]?.query.toString()).toBe('select=id%2Cname')
  expect(takeRequestedPaths()).toEqual(['pcs', 'refresh', 'pcs'])

  traffic.next('/pcs', { status: 200, body: { not: 'a list' } })
  expect(await select('pcs', 'id')).toEqual([])
  await expect(rpc('pc_heartbeat', { pc: 'x' })).rejects.toMatchObject({
    code: 'P0002',
    message: 'unknown_pc',
  })
})

test('being offline is not being signed out', async () => {
  const { cloud, traffic, takeRequestedPaths, rpc, select, auth } = await open()
  // The token's short life makes the client need a new one, which it cannot get offline. The
  // account is still known then, so the call fails with the text for an unreachable cloud and not
  // with "signed_out".
  cloud.settings.accessTokenLifeMs = 1000
  await auth.refresh()
  traffic.offline = true
  await expect(select('pcs', 'id')).rejects.toThrow('클라우드에 연결하지 못했어요')

  await auth.signOut()
  traffic.offline = false
  // Clears the log, so the empty list below proves that a call without an account fails before
  // anything is sent.
  takeRequestedPaths()
  await expect(rpc('push_self', {})).rejects.toMatchObject({ status: 401, message: 'signed_out' })
  expect(takeRequestedPaths()).toEqual([])
})

test('a call of one account is not repeated under the next', async () => {
  const { cloud, traffic, rpc, auth } = await open()
  // The held answer will be a 401, which would normally lead to a refresh and a second request. By
  // then the user id differs from the one noted when the call began, so the call is rejected
  // instead of being sent with the other account's token.
  cloud.accounts.accessTokens.revoke()
  const held = holdAnswer(cloud, 'push_self')
  const call = rpc('push_self', {})
  await held.requestArrived()
  cloud.settings.signsIn = 'other@example.com'
  await auth.signIn()
  held.release()
  await expect(call).rejects.toThrow('signed_out')
  expect(traffic.received('push_self')).toHaveLength(1)
})

test('a job that was claimed opens the stream, whose changes then arrive', async () => {
  const { cloud, rpc, changes } = await open()
  const heard = vi.fn()
  changes.onJobs(heard)
  // An empty claim has 0 rows and does not count as an active job, so the stream stays closed. One
  // row, as below, opens it.
  cloud.functions.pc_job_claim = () => []
  await rpc('pc_job_claim', {})
  expect(changes.open).toBe(false)

  cloud.functions.pc_job_claim = () => [{}]
  await rpc('pc_job_claim', {})
  // The listener is called once before the cloud has sent any change. Waiting for that call first
  // makes the second one attributable to the change sent below.
  await expect.poll(() => heard.mock.calls.length, PATIENT).toBe(1)
  cloud.changes.send({ t: 'pc_jobs', op: 'INSERT', room_id: null })
  await expect.poll(() => heard.mock.calls.length, PATIENT).toBe(2)
  changes.stop()
  await expect.poll(() => cloud.changes.openCount, PATIENT).toBe(0)
})

test('the GitHub link gives the login, or the word of the refusal', async () => {
  const { linkGithub } = await open()
  expect(await linkGithub('token')).toEqual({ login: 'me', orgs: [] })
  await expect(linkGithub(INVALID_GITHUB_TOKEN)).rejects.toThrow('github_token_invalid')
})
