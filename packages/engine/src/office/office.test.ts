/*
 * Checks how conversations become seats, tables and rooms in the office view, from pure functions
 * up to a running engine. The first tests call `helperOf`, `seatOf`, `pickSeats` and `teamRooms`
 * with plain data. The later ones open an engine on a clock that they advance themselves, drive it
 * with `office.*` calls and agent events, and read either the returned view or the
 * `office.changed` events. Order matters in those: a step often relies on the watchers, views or
 * failures that earlier steps left behind.
 */
import { type OfficeSeat, type OfficeView, parseTeamDirectory } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { type Coordination, HOUR, january, openCoordination } from '../../testing/coordination-fixture'
import { teamNetwork } from '../../testing/team-network'
import type { SessionSummary } from '../sessions'
import { TEAM_POLL_MS } from './office-service'
import { helperOf, pickSeats, seatOf } from './seats'
import { teamRooms } from './team-reader'

const NOW = january(5, 9)
const SESSION: SessionSummary = {
  key: 'k',
  title: '메뉴',
  phase: 'running',
  updatedAt: NOW,
  lastTurnFailed: false,
  runningTool: null,
}

/**
 * Returns an array that keeps filling as events arrive, so a test can compare its length or last
 * entry at different moments. Call it before the step under test, since earlier events are not
 * collected.
 */
const collectViews = (engine: Coordination) => {
  const views: OfficeView[] = []
  engine.onEvent((event) => event.type === 'office.changed' && views.push(event.view))
  return views
}

// Just the first word of a Bash command counts, after its folder and an `.exe` or `.cmd` ending
// are removed. ` /usr/local/bin/codex.cmd exec x` thus gives `codex`, while `npx codex` gives null
// because its first word is `npx`. A command that is not text gives null too.
test.each([
  ['Bash', ' /usr/local/bin/codex.cmd exec x', 'codex'],
  ['Bash', 'C:\\bin\\gemini.EXE', 'gemini'],
  ['Bash', 'npx codex', null],
  ['Bash', 7, null],
  ['Read', 'codex', null],
])('the helper of %s %j is %s', (name, command, helper) => {
  expect(helperOf({ name, input: { command } })).toBe(helper)
})

test('a card comes before all else, and its first line is cut without halving a character', () => {
  // The failed turn alone would make this seat `error`; the card has to outrank it.
  const failed = { ...SESSION, lastTurnFailed: true }
  expect(seatOf(failed, { summary: '지울까요?\r\n둘째 줄' })).toMatchObject({
    state: 'approval',
    ask: '지울까요?',
  })
  // The bread emoji takes two UTF-16 units, so this text is 81 units long and a plain cut at 80
  // would split the emoji. It is dropped whole, which leaves 79 characters.
  expect(seatOf(SESSION, { summary: `${'가'.repeat(79)}🍞` }).ask).toBe('가'.repeat(79))
})

test("eight sit at a table, the most pressing first, and of the idle only today's", () => {
  // Overrides the two fields by which `pickSeats` filters and sorts; the rest is the same for each
  // seat.
  const seat = (state: OfficeSeat['state'], updatedAt: number) => ({ ...seatOf(SESSION), state, updatedAt })
  const yesterday = january(4, 23, 59)
  const mixed = [
    seat('idle', yesterday),
    seat('idle', NOW),
    seat('working', 1),
    seat('working', 2),
    seat('error', 1),
    seat('approval', 1),
  ]
  // Index 0 drops out, being idle since yesterday. The others follow in the order approval, error,
  // working, idle, and of the two working seats the one used later (2) precedes the earlier one
  // (1). Six seats less five shown gives `more: 1`, so a seat that was filtered out is counted as
  // well.
  expect(pickSeats(mixed, NOW)).toEqual({ seats: [5, 4, 3, 2, 1].map((index) => mixed[index]), more: 1 })
  expect(pickSeats(Array(10).fill(seat('working', 1)), NOW).more).toBe(2)
})

test("teammates' rooms hold their sessions by repository, without the application's own mailbox", () => {
  const pc = (person: string, more = {}) => ({
    person,
    machine: 'pc',
    endpoint: person,
    online: true,
    ...more,
  })
  // The name contains an invisible direction mark. Sessions are matched to their computer by the
  // raw name, and the mark is gone from the room's `person`.
  const session = (more: object) => ({
    address: 'a',
    person: '민\u202e지',
    machine: 'pc',
    since: NOW,
    ...more,
  })
  const directory = parseTeamDirectory({
    team: '빵집',
    machines: [pc('가은', { online: false, last_seen: 5 }), pc('민\u202e지'), pc('나', { is_me: true })],
    sessions: [
      session({ repo: 'bakery/shop', status: 'busy', since: NOW - HOUR }),
      session({ repo: 'bakery/shop', status: 'offline' }),
      session({ cwd: 'C:\\일\\재고\\', status: 'waiting' }),
      session({ cwd: '/home/minji', agent: 'pelmoria' }),
    ],
  })
  // The online room comes first, although the offline one is listed first in the directory. `재고`
  // precedes `shop` because it was used an hour later. `more: 0` shows that the offline session in
  // `bakery/shop` is left out before seats are counted.
  expect(teamRooms(directory, NOW).rooms).toMatchObject([
    {
      person: '민지',
      tables: [
        { id: '재고', seats: [{ state: 'idle', key: null, title: null }] },
        { id: 'bakery/shop', name: 'shop', seats: [{ state: 'working' }], more: 0 },
      ],
    },
    { person: '가은', state: 'off', lastSeen: 5, tables: [] },
  ])
})

test('a watcher hears of real changes only, and a failure still shows after a restart', async () => {
  const engine = await openCoordination()
  const views = collectViews(engine)
  const seats = (view?: OfficeView) => view?.rooms[0]?.tables.flatMap((table) => table.seats)
  // A project without conversations gets no table, so the views below list `가게` alone.
  await engine.addProject('빈 프로젝트')
  const key = await engine.converse(await engine.addProject('가게'))
  const { agent } = await engine.childOf(key)
  // Reports a running Bash command and then moves the clock on, so that a pending `office.changed`
  // event has its chance to come out.
  const run = async (command: string) => {
    agent.push({ kind: 'activity', text: command, tool: { name: 'Bash', input: { command } } })
    await engine.call('office.view', {})
    await engine.clock.advance(500)
    await engine.clock.advance(500)
  }
  await run('ls')
  // Nobody watches yet: neither the activity nor the direct `office.view` call may cause an event.
  expect(views).toEqual([])

  await engine.call('office.watch', {})
  await run('pwd')
  expect(views).toMatchObject([{ rooms: [{ tables: [{ name: '가게' }] }], counts: { working: 1 } }])
  await run('codex exec')
  // The change of helper from null to `codex` is enough for a second event, though the seat was
  // already working.
  expect(seats(views[1])).toMatchObject([{ key, state: 'working', helper: 'codex' }])

  agent.answer('', { ok: false, error: 'other' })
  await expect.poll(async () => (await engine.call('office.view', {})).counts.error).toBe(1)
  await engine.stop()
  // The same data folder is opened by a new engine, so the error state must come from what was
  // stored. The running command is not restored, hence `helper: null`.
  const again = await openCoordination({ dataDir: engine.dataDir })
  expect(seats(await again.call('office.view', {}))).toMatchObject([
    { key, title: '일을 나눠 줘', state: 'error', helper: null },
  ])
})

test('the team is read while somebody watches, and a run of failures is logged once', async () => {
  const [pc] = await teamNetwork({ team: '빵집', person: '나', peers: [{ person: '민지', machine: 'pc' }] })
  const engine = await openCoordination({ network: pc.places })
  const views = collectViews(engine)
  const states = () => views.at(-1)?.rooms.map(({ state }) => state)
  const countReads = () => pc.calls.filter(({ op }) => op === 'who').length
  // Moves the clock by one poll interval per attempt, so the team is read again until the expected
  // value appears.
  const pollUntil = (read: () => unknown) =>
    expect.poll(async () => {
      await engine.clock.advance(TEAM_POLL_MS)
      return read()
    })

  // Two watches and one unwatch leave one watcher, which must be enough to keep the reading going.
  for (const method of ['watch', 'watch', 'unwatch'] as const) await engine.call(`office.${method}`, {})
  await expect.poll(states).toEqual(['on', 'on'])
  pc.set({ fail: { who: 'down' } })
  await pollUntil(states).toEqual(['on', 'connecting'])
  const failedAt = countReads()
  // Waits for at least two more failed reads, since a single failure could not show that repeated
  // ones are logged once.
  await pollUntil(countReads).toBeGreaterThan(failedAt + 1)
  pc.set({ fail: {} })
  await pollUntil(states).toEqual(['on', 'on'])
  expect(engine.logged('office.team.failed')).toEqual([{ error: expect.stringContaining('down') }])
  expect(engine.logged('office.team.back')).toHaveLength(1)

  await engine.call('office.unwatch', {})
  await engine.call('office.unwatch', {})
  // Three unwatch calls were made for two watches. The last one finds no watcher, so it neither
  // logs nor takes the count below zero.
  expect(engine.logged('office.unwatch')).toEqual([{ watchers: 1 }, { watchers: 0 }])
  const heard = views.length
  await engine.call('office.watch', {})
  // The clock stands still here, so the new watcher gets its view without waiting for the next
  // poll.
  await expect.poll(() => views.length).toBe(heard + 1)
})

test('what is hidden stays in the own view, and is registered as hidden with the team network', async () => {
  const [pc] = await teamNetwork({ team: '빵집', person: '나' })
  const engine = await openCoordination({ network: pc.places })
  const projectId = await engine.addProject('shop')
  for (const id of [projectId, await engine.addProject('books')]) {
    const { agent } = await engine.childOf(await engine.converse(id))
    agent.push({ kind: 'init', providerSessionId: id })
  }
  const hiddenTables = async () =>
    (await engine.call('office.view', {})).rooms[0]?.tables.filter(({ hidden }) => hidden).length
  // Gives the hidden flags of the `shop` and `books` mailboxes, in that order. The registration
  // follows a change with a delay, so each attempt advances the clock.
  const hiddenMailboxes = () =>
    expect.poll(async () => {
      await engine.clock.advance(3000)
      return ['shop', 'books'].map(
        (name) => pc.daemon.mailboxes.find(({ address }) => address.includes(name))?.hidden,
      )
    })

  await engine.call('office.hide', { projectId, hidden: true })
  await hiddenMailboxes().toEqual([true, false])
  expect(await hiddenTables()).toBe(1)
  await engine.call('office.hide', { projectId, hidden: false })
  // A null `projectId` hides the whole room. The flag of the single project was cleared just
  // before, so both tables can be hidden by the room alone.
  await engine.call('office.hide', { projectId: null, hidden: true })
  await hiddenMailboxes().toEqual([true, true])
  expect(await hiddenTables()).toBe(2)
  // Hiding the room does not fill `hiddenProjects`, and hidden conversations still count in the
  // own view.
  expect(await engine.call('office.view', {})).toMatchObject({
    hiddenRoom: true,
    hiddenProjects: [],
    counts: { working: 2 },
  })
})
