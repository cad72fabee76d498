/*
 * Checks how a raw team directory becomes the sorted view, and how NetworkScreen offers that view.
 * The first tests feed hand-written directories through parseTeamDirectory, while the last one
 * asks a running test daemon. A table covers the comparison of labels with host names.
 */
import { parseTeamDirectory } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { teamNetwork } from '../../testing/team-network'
import { NetworkDaemon } from './network-daemon'
import { NetworkScreen } from './network-screen'
import { networkView } from './network-view'
import { sameAsHost } from './pc-label'

const lee = { person: 'lee', machine: 'pos' }
const viewOf = (machines: object[], sessions: object[], team = '가게') =>
  networkView(parseTeamDirectory({ team, person: 'kim', machine: 'desk', machines, sessions }))

test('sessions are cleaned and sorted, and those that are no conversations are left out', () => {
  const me = { person: 'kim', machine: 'desk' }
  const { machines } = viewOf(
    [{ ...lee, online: true }, { person: 'nobody' }, { ...me, is_me: true }],
    [
      { ...me, address: 'kim/terminal@desk' },
      { ...lee, address: 'lee/pelmoria@pos', agent: 'pelmoria' },
      { ...lee, address: 'lee/old@pos', status: 'idle', since: 1 },
      { ...lee, address: 'lee/new@pos', status: 'idle', since: 2, cwd: 'C:\\work\\shop\\' },
      { ...lee, address: 'lee/x@pos', status: 'busy', name: ' 계\u202e산\n대 ' },
    ],
  )
  // The app's session is not listed but makes lee's computer take work. Busy comes before idle,
  // and of the two idle sessions the one with the later since comes first. Names missing in the
  // input come from the address, so lee/new@pos gives new.
  expect(machines).toMatchObject([
    { id: 'kim/desk', here: true, takesWork: false, sessions: [] },
    { takesWork: true, sessions: [{ name: '계산대' }, { name: 'new', folder: 'shop' }, { name: 'old' }] },
  ])
  expect(viewOf([lee], [], '')).toMatchObject({ state: 'no-team', machines: [] })
})

test('what an offline computer left behind counts as offline, the newest 30 of it', () => {
  // The computer is not online, so its busy sessions are stale and must turn offline.
  const left = Array.from({ length: 45 }, (_, since) => ({ ...lee, address: 'lee/a', status: 'busy', since }))
  const [machine] = viewOf([lee], left).machines
  expect(machine).toMatchObject({ sessions: [], offlineCount: 45, offline: { length: 30 } })
  expect(machine?.offline[0]).toMatchObject({ status: 'offline', since: 44 })
})

// A prefix counts only for hosts of 15 characters or more, so office-pc does not match
// office-pc-2. Names without letters or digits never match.
test.for([
  ['Office-PC.local', 'OFFICEPC', true],
  ['DESKTOP-ABCDEFGHIJ', 'DESKTOP-ABCDEFG', true],
  ['office-pc-2', 'office-pc', false],
  ['회의실 PC', '홍길동-PC', false],
  ['거실', '서재', false],
  ['!', '?', false],
] as const)('the label %s repeats the host %s: %s', ([label, host, same]) => {
  expect(sameAsHost(label, host)).toBe(same)
})

test('the other computers are offered, and none when the daemon fails', async () => {
  const [{ places, set }] = await teamNetwork({
    person: 'kim',
    peers: [
      { person: 'ahn', machine: 'old', app: false },
      { ...lee, label: '계산대' },
      { person: 'kim', machine: 'home', online: false, label: 'HOME' },
    ],
  })
  const log = vi.fn()
  const screen = new NetworkScreen(new NetworkDaemon(places), log)
  // The person's own computer leads although it is offline. Its label HOME only repeats the host
  // name, so it becomes null.
  expect((await screen.computers()).computers).toMatchObject([
    { machine: 'home', mine: true, online: false, takesWork: false, label: null },
    { machine: 'old', online: true, takesWork: false },
    { machine: 'pos', mine: false, takesWork: true, label: '계산대' },
  ])
  set({ fail: { who: 'busy' } })
  expect(await screen.computers()).toEqual({ computers: [] })
  // The single entry also shows that the successful request logged nothing.
  expect(log.mock.calls).toEqual([['network.computers-failed', null, { error: 'Error: busy' }]])
})
