// The stand-in relay and phone run in this process too, so the figures include their work.
import { on, once } from 'node:events'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as pause } from 'node:timers/promises'
import { splitReply } from '@pelmoria/contract'
import { PhoneLink } from '@pelmoria/stand-ins/phone'
import { WebSocket } from 'ws'
import { encodeRelayAuth, socketUrl } from '../src'
import { startHostedPc } from '../testing/hosted-pc'

const CALLS = 500

const pc = await startHostedPc()
pc.cloud.settings.record = false
const paired = await pc.pair()

const dial = async (path: string, firstMessage: string) => {
  const socket = new WebSocket(socketUrl(paired.relayOrigin, path))
  await once(socket, 'open')
  socket.send(firstMessage)
  return socket
}

/** A device's socket whose other end echoes every message, in place of the host. */
const bareEcho = async () => {
  const announced = new Promise<string>((resolve) =>
    pc.relay.intercept(({ kind, text }, { pass }) => (kind === 'control' ? resolve(text) : pass(text))),
  )
  const device = await dial(`/v1/connect/${paired.relayHostId}`, encodeRelayAuth(paired.relayToken))
  const { connId, connTicket } = JSON.parse(await announced)
  pc.relay.intercept(null)
  const echo = await dial(
    `/v1/host/data/${connId}`,
    JSON.stringify({ type: 'host-data-auth', v: 1, connTicket, generation: 0 }),
  )
  echo.on('message', (data) => echo.send(String(data)))
  return device
}

const timeOf = async (task: () => Promise<unknown>) => {
  const start = performance.now()
  await task()
  return performance.now() - start
}

/** The median time that a call over the relay takes beyond a bare round trip. */
const extraMicroseconds = async () => {
  const [link, bare] = [await PhoneLink.open(paired), await bareEcho()]
  const roundTrip = () => {
    bare.send('{"id":"p1","method":"pcs.me","params":{}}')
    return once(bare, 'message')
  }
  const extras: number[] = []
  for (let call = 0; call < CALLS; call++)
    extras.push((await timeOf(() => link.call('pcs.me'))) - (await timeOf(roundTrip)))
  return 1000 * Number(extras.sort((a, b) => a - b)[CALLS / 2])
}

const longestStall = async () => {
  const text = '설명은 한국어로, "code" in English.\n'.repeat(180)
  const result = { messages: Array.from({ length: 500 }, (_, id) => ({ id, text })) }
  pc.engine.answers['session.history'] = () => result
  let missing = splitReply({ id: 'a', result }).length

  // The phone only counts frames, since decrypting them is not the PC's work.
  const link = await PhoneLink.open(paired)
  const frames = on(link.socket.removeAllListeners('message'), 'message')
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  await pause(10)
  link.socket.send(link.seal({ id: 'a', method: 'session.history' }))
  while (missing-- > 0) await frames.next()
  delay.disable()
  return delay.max / 1e6
}

export default {
  'small call over the relay, beyond a bare round trip': { aim: 2000, unit: 'µs', run: extraMicroseconds },
  'longest stall during an answer of 4 MiB': { aim: 50, run: longestStall },
}

export const { close } = pc
