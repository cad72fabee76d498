/*
 * Runs NetworkLink against the daemon from teamNetwork and reads the daemon's record of calls to
 * see what was really sent. The first test keeps one link throughout, so parallel calls share one
 * proof and ids go on counting after a reconnect. The others cover wrong proofs, keys and sockets
 * with the wrong mode, owner or type, and the socket's place for a long home path.
 */
import { chmodSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { teamNetwork } from '../../testing/team-network'
import { tempFolder } from '../../testing/temp-db'
import { socketPath, untrustedSocket } from './daemon-socket'
import { NetworkLink } from './network-link'

const linkTo = ({ home }: { home: string }) => new NetworkLink(socketPath(home), home)
const owned = test.skipIf(process.platform === 'win32')

test('a link asks once for the proof, matches answers to calls, and connects anew when the daemon has gone', async () => {
  const [{ places, calls, daemon }] = await teamNetwork({
    answers: { who: { ok: true, result: { team: '가게' } }, refuse: { ok: false } },
    fail: { send: 'no such mailbox', inbox: 'silent' },
    noise: true,
  })
  const link = linkTo(places)
  const answers = await Promise.allSettled([
    link.call('who'),
    link.call('send', { to: 'kim' }),
    link.call('refuse'),
  ])
  expect(answers).toEqual([
    { status: 'fulfilled', value: { team: '가게' } },
    { status: 'rejected', reason: new Error('no such mailbox') },
    { status: 'rejected', reason: new Error('pelmoria-network error') },
  ])
  // The proof takes id 1 and who takes id 2, since all three calls wait on the same session before
  // they get ids.
  expect(calls[2]).toEqual({ id: 3, op: 'send', to: 'kim' })

  const waiting = link.call('inbox')
  // The daemon must have the call before it hangs up, or no call would be in progress.
  await expect.poll(() => calls.at(-1)?.op).toBe('inbox')
  daemon.hangUp()
  await expect(waiting).rejects.toThrow('pelmoria-network connection closed')
  expect(await link.call('who')).toEqual({ team: '가게' })
  expect(calls.map(({ id, op }) => `${id} ${op}`).slice(-2)).toEqual(['6 hello', '7 who'])

  const last = link.call('inbox')
  // Closes before the call has got past its wait for the proof, so the call asks on an ended
  // connection.
  link.close()
  await expect(last).rejects.toThrow('pelmoria-network connection closed')
})

test.for([
  [{ ok: true, result: { proof: 'A'.repeat(64) } }, 'wrong proof'],
  [{ ok: true }, 'wrong proof'],
  [{ ok: false, error: 'unknown op' }, 'no proof (unknown op) — an older daemon?'],
] as const)('whoever answers %j is not told anything', async ([hello, why]) => {
  const [{ places, calls, daemon }] = await teamNetwork({ answers: { hello } })
  await expect(linkTo(places).call('who')).rejects.toThrow(`daemon not authenticated: ${why}`)
  // A call waits for the proof before it is sent, so who never reaches the daemon.
  expect(calls.map(({ op }) => op)).toEqual(['hello'])
  await expect.poll(() => daemon.connections.size).toBe(0)
})

owned('a key or a socket that others could have made is not used', async () => {
  const [{ places, calls }] = await teamNetwork({})
  const key = path.join(places.home, 'ipc.key')
  chmodSync(key, 0o644)
  await expect(linkTo(places).call('who')).rejects.toThrow(`no key (${key} is open to others (mode 644))`)
  // Restores the mode so that the next failure comes from the key's content.
  chmodSync(key, 0o600)
  writeFileSync(key, 'F'.repeat(64))
  await expect(linkTo(places).call('who')).rejects.toThrow(`no key (${key} is not a daemon key)`)
  // The key is read before the socket is opened, so the daemon hears nothing.
  expect(calls).toEqual([])

  const socket = socketPath(places.home)
  expect(untrustedSocket(socket)).toBeNull()
  expect(untrustedSocket(socket, { uid: -1 })).toBe(`${socket} belongs to uid ${process.getuid?.()}`)
  expect(untrustedSocket(key)).toBe(`${key} is not a socket`)
  const shared = path.join(tempFolder(), 'pelmoria-network-1')
  expect(untrustedSocket(path.join(shared, 'a.sock'))).toBe(`no folder ${shared}`)
})

test('a home with a long path has its socket elsewhere, under a name that the daemon finds too', () => {
  const machine = { platform: 'linux', uid: 7 } as const
  // The whole path has 1 + 85 + 13 = 99 characters here; two more letters make 101, which is too
  // long.
  expect(socketPath(`/${'a'.repeat(85)}`, machine)).toBe(`/${'a'.repeat(85)}/network.sock`)
  expect(socketPath(`/${'a'.repeat(87)}`, machine)).toMatch(/^\/tmp\/pelmoria-network-7\/[0-9a-f]{16}\.sock$/)
  expect(socketPath('a', { platform: 'win32' })).toBe('\\\\.\\pipe\\pelmoria-network-af63dc4c8601ec8c')
})
