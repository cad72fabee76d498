import { chmodSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { teamNetwork } from '../../testing/team-network'
import { tempFolder } from '../../testing/temp-db'
import { testWith } from '../../testing/test-with'
import { networkMethods } from './methods'
import { NetworkDaemon, type NetworkPlaces } from './network-daemon'

/**
 * Builds a new daemon object for each call, because its constructor looks for the program only
 * once.
 */
const status = async (places: NetworkPlaces) =>
  networkMethods(new NetworkDaemon(places), () => {})['network.status']({})
const off = { running: false, team: null, me: null, machines: 0, sessions: 0, features: [] }

test('the status says who is there, and what is missing where nobody answers', async () => {
  // The 7 is not a text, so it must be missing from the features expected below.
  const who = { team: '가게', person: 'kim', machines: 2, sessions: 5, features: ['host-agents', 7] }
  const [{ places }] = await teamNetwork({ answers: { who: { ok: true, result: who } } })
  const { person: me, ...rest } = who
  expect(await status(places)).toEqual({
    installed: true,
    running: true,
    ...rest,
    me,
    features: ['host-agents'],
  })

  // An empty home has no socket, so the program counts as installed but not running.
  expect(await status({ ...places, home: tempFolder() })).toEqual({ installed: true, ...off })
  const bin = path.join(tempFolder(), 'pelmoria-network')
  expect(await status({ ...places, bin })).toEqual({ installed: false, ...off })
})

test('a daemon that hangs keeps nobody waiting', async () => {
  const [{ places, calls, daemon }] = await teamNetwork({ fail: { who: 'silent' } })
  // Faked before the call, so that the call's time limit runs on the fake timers.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const answer = status(places)
  // Time may move only after the request has arrived, or the test would not show a daemon that
  // hangs after being asked.
  await expect.poll(() => calls.at(-1)?.op).toBe('who')
  vi.advanceTimersByTime(3000)
  expect(await answer).toEqual({ installed: true, ...off })
  await expect.poll(() => daemon.connections.size).toBe(0)
})

testWith('/bin/sh')('a daemon that goes on does not hold up its own start', async () => {
  const home = tempFolder()
  const places = { bin: path.join(home, 'pelmoria-network'), home }
  // The background sleep inherits the script's outputs, as a daemon would. The file records the
  // argument and the process id of the sleep.
  writeFileSync(places.bin, '#!/bin/sh\nsleep 60 &\necho "$1 $!" > "$PELMORIA_NETWORK_HOME/started"\n')
  chmodSync(places.bin, 0o755)
  await new NetworkDaemon(places).start()
  const [asked, pid] = readFileSync(path.join(places.home, 'started'), 'utf8').split(' ')
  expect(asked).toBe('who')
  // Throws if the sleep has already ended, so this proves that start returned before it, and also
  // cleans it up.
  expect(process.kill(Number(pid))).toBe(true)
})
