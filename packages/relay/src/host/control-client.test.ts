import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { type WebSocket, WebSocketServer } from 'ws'
import { tempFile } from '../../testing/temp-file'
import { until, useFakeTimeouts } from '../../testing/test-pc'
import { ControlClient, loadOrCreateHostKeys } from '.'

const ACK = { type: 'host-hello-ack', generation: 1, pendingConns: [] }

/** A client connected to a relay that sends only what the test tells it to. */
const dial = async () => {
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 })
  await once(server, 'listening')
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const announced: object[] = []
  const client = new ControlClient({
    cellUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    relayJwt: 'jwt',
    keys: await loadOrCreateHostKeys(tempFile('key.json')),
    identity: { userId: 'u', profileId: 'u', organizationId: '' },
    assignmentEpoch: 1,
    appVersion: '1.0.0',
    onConnOpen: (connection) => announced.push(connection),
    onClose: () => {},
  })
  useFakeTimeouts()
  const connected = client.connect()
  const [relay] = (await once(server, 'connection')) as [WebSocket]
  await once(relay, 'message')
  onTestFinished(() => {
    relay.terminate()
    server.close()
    warn.mockRestore()
  })
  const say = (message: object) => relay.send(JSON.stringify(message))
  const pong = async () => {
    say({ type: 'ping', t: 7 })
    let answer = ''
    relay.on('message', (data) => (answer = String(data)))
    await until(() => answer === '{"type":"pong","t":7}')
  }
  return { client, connected, relay, say, pong, announced, warn }
}

test.each([
  ['{"type":"ping","t":1}', 'invalid host proof message', 'relay_host_proof_protocol'],
  ['{', 'invalid control JSON', 'relay_control_closed_4401 (protocol)'],
  [Buffer.from('{}'), 'binary control message', 'relay_control_closed_4401 (protocol)'],
])('%s before the acknowledgement closes the link', async (message, line, error) => {
  const { connected, relay, say, warn, client } = await dial()
  const closed = once(relay, 'close')
  relay.send(message)
  say(ACK)
  await expect(connected).rejects.toThrow(error)
  expect([(await closed)[0], client.isLive]).toEqual([4401, false])
  expect(warn.mock.calls).toEqual([[`[relay] control: ${line}`]])
})

test('a relay that never acknowledges is left after 15 s', async () => {
  const { connected } = await dial()
  vi.advanceTimersByTime(15_000)
  await expect(connected).rejects.toThrow('relay_control_connect_timeout')
})

test('pending connections are announced, pings answered, and a minute of silence ends the link', async () => {
  const { client, connected, say, pong, announced } = await dial()
  const pending = { connId: 'c', connTicket: 't', kind: 'resume' }
  say({ ...ACK, pendingConns: [pending, { ...pending, relayDeviceId: 'd' }] })
  await connected
  expect(announced).toEqual([{ ...pending, relayDeviceId: 'd', type: 'conn-open', attachDeadlineMs: 10_000 }])
  vi.advanceTimersByTime(59_999)
  await pong()
  vi.advanceTimersByTime(59_999)
  expect(client.isLive).toBe(true)
  vi.advanceTimersByTime(1)
  await expect(client.createInvite('d')).rejects.toThrow('relay_control_not_active')
})

test('a request waits 10 s for an answer that fits, and fails with the close', async () => {
  const { client, connected, relay, say, pong } = await dial()
  say(ACK)
  await connected
  const first = client.confirmResume('r', 'c')
  await expect(client.confirmResume('r', 'c')).rejects.toThrow('relay_control_duplicate_request')
  say({ type: 'device-revoked', reqId: 'r' })
  say({ type: 'resume-confirmed', reqId: 'other' })
  await pong()
  vi.advanceTimersByTime(10_000)
  await expect(first).rejects.toThrow('relay_control_request_timeout')

  const second = client.confirmResume('r', 'c')
  relay.close(4000, '\n잘 bye\u0007\r\nnow ')
  await expect(second).rejects.toThrow('relay_control_closed_4000 (bye now)')
})
