/*
 * Checks how the session manager loads, lists, removes, archives, queues and resumes
 * conversations, with scripted agents instead of real ones. Each test gets a manager from `setUp`
 * and changes its surroundings through `dirs`, `world` and `db`; time passes when the test
 * advances `clock`, and `advance(0)` lets pending work settle. `restart(first)` builds a second
 * manager on what the first has stored, which is how the tests tell stored state from loaded
 * state. `talk` holds a first exchange: with true the agent has answered and rests, with false its
 * turn is still open. Agents are addressed by the order in which they started, so the order of the
 * `talk` calls decides which index belongs to which conversation.
 */
import { existsSync, rmSync } from 'node:fs'
import path from 'node:path'
import { neededForList } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { fillProject } from '../../../testing/fill-project'
import { writeLogin } from '../../../testing/logins'
import { FULL, ROOMY, restart, setUp } from '../../../testing/manager-fixture'
import { ScriptedAgent } from '../../../testing/scripted-agent'
import { takeUp } from '../../../testing/session-fixture'
import { tempFolder } from '../../../testing/temp-db'
import type { AgentChildOptions, AgentEvent } from '../../agents'
import type { Session } from '../session'

const HOUR = 60 * 60_000

const texts = (session: Session | undefined) => session?.history().map(({ text }) => text)

test('a conversation is loaded once, in the folder that its project has now', () => {
  const first = setUp()
  const { key } = first.manager.create('p1')
  const folder = tempFolder()
  first.dirs.set('p1', folder)
  const { manager } = restart(first)
  expect(manager.get(key)).toMatchObject({ kind: 'project', cwd: folder })
  // `toBe` compares identity: a second object for the same key would have its own state and its
  // own agent.
  expect(manager.get(key)).toBe(manager.get(key))
  // Without a folder the project counts as unknown. A stored conversation is then not found, while
  // `create` throws, because it has no folder to store.
  first.dirs.clear()
  expect(restart(first).manager.get(key)).toBeUndefined()
  expect(() => first.manager.create('p1')).toThrow('unknown project: p1')
})

test('when its project has moved, a conversation goes on there with what its agent knows', async () => {
  const started: AgentChildOptions[] = []
  const first = setUp({
    startChild: (options) => {
      started.push(options)
      const agent = new ScriptedAgent()
      first.agents.push(agent)
      return agent
    },
  })
  const { manager, dirs, talk, clock } = first
  const session = await talk(manager.create('p1'), true)
  first.agents[0]?.push({ kind: 'file-touched', path: 'docs/a.md' })
  await clock.advance(0)
  const folder = tempFolder()
  // The new folder must be known before `projectMoved`, which asks `projectDir` for it and passes
  // it on to the stored and the loaded conversations.
  dirs.set('p1', folder)
  manager.projectMoved('p1')
  // The agent reported the relative path `docs/a.md` before the move, yet the file is now expected
  // below the new folder.
  expect(session.createdFiles).toEqual([path.join(folder, 'docs', 'a.md')])
  session.send('계속')
  await clock.advance(0)
  // The move itself starts no agent. The next message does, in the new folder, and `resume` hands
  // it the earlier agent session, so its knowledge survives the change of folder.
  expect(started[1]).toMatchObject({ cwd: folder, resume: 'agent-session' })
  expect(manager.foldersInUse()).toEqual(expect.arrayContaining([folder]))
})

test('guests, checks and archives are no conversations to open', () => {
  const { db, manager } = setUp()
  const insert = db.prepare(`INSERT INTO sessions (key, kind, cwd, project_id) VALUES (?, ?, '/', 'p1')`)
  // The part before the colon is also stored as the kind. `startOver` files the assistant's old
  // history under such a `zun-old:` key, so these rows do occur and must stay closed to `get`.
  for (const key of ['check:1', 'zun-old:1']) {
    insert.run(key, key.split(':')[0])
    expect(manager.get(key)).toBeUndefined()
  }
  expect(manager.get('project:nowhere')).toBeUndefined()
})

test('the list shows the latest first, and the same of a conversation whether it is loaded or not', async () => {
  const first = setUp()
  const { manager, talk, clock } = first
  const failed = await talk(manager.create('p1'), false)
  // The agent exits in the middle of its turn, which makes this the failed conversation.
  first.agents[0]?.end()
  // The second conversation must be used later than the first, or the expected order would rest on
  // a tie.
  await clock.advance(1000)
  await talk(manager.create('p1'), true)
  await manager.stop()
  const live = await manager.lists.all('p1')
  expect(live.map(({ key, lastTurnFailed }) => [key === failed.key, lastTurnFailed])).toEqual([
    [false, false],
    [true, true],
  ])
  const stored = await restart(first).manager.lists.all('p1')
  // An unloaded conversation has no `asking`, `background` or `contextTokens`; `views` strips
  // them, so they are taken out of the live views before comparing.
  expect(stored).toEqual(live.map(({ asking, background, contextTokens, ...view }) => view))

  // Adds a finished turn with exactly the start time of the failed one. The time alone cannot tell
  // which came last, and the turn added later has to win, so the conversation no longer counts as
  // failed.
  const atTheSameMoment = `INSERT INTO turns (id, session_key, status, started_at)
    SELECT 'later', session_key, 'done', max(started_at) FROM turns WHERE session_key = ?`
  first.db.prepare(atTheSameMoment).run(failed.key)
  expect((await restart(first).manager.lists.all('p1'))[1]?.lastTurnFailed).toBe(false)
})

test('of many conversations the list brings those that it draws, whether they are loaded or not', async () => {
  const first = setUp()
  const { clock, db, dirs, manager, talk } = first
  const keys = fillProject(db.name, { id: 'p1', dir: dirs.get('p1') ?? '' }, 60, clock.now())
  const [latest = ''] = keys
  // The changes are spread on purpose: a failed turn at 40, archived rows at 1 and 50, and loaded
  // conversations at 0, 30 and 35, one with an open turn and one at rest. Rows built from storage
  // and rows built from loaded sessions thus meet in one list.
  db.prepare(`UPDATE turns SET status = 'failed' WHERE session_key = ?`).run(keys[40])
  db.prepare('UPDATE sessions SET archived_at = updated_at WHERE key IN (?, ?)').run(keys[1], keys[50])
  manager.get(latest)?.setArchived(true)
  await talk(manager.existing(keys[30] ?? ''), false)
  await talk(manager.existing(keys[35] ?? ''), true)

  // The first manager has some of the conversations loaded, the second reads them from storage.
  // Both must agree with `neededForList` applied to the full views, although `shownRows` decides
  // from the cheaper rows and builds views just for the rows it needs.
  for (const { lists } of [manager, restart(first).manager]) {
    const all = await lists.all('p1')
    // The open conversation may be none, one beyond the limit of 5, one far down the list, or an
    // archived one.
    for (const current of [undefined, keys[20], keys[55], keys[50]]) {
      const { needed, ...rest } = neededForList(all, { limit: 5, current })
      expect(lists.shownRows('p1', { limit: 5, current })).toEqual({ sessions: needed, rest })
    }
    expect(lists.one('p1', latest)).toEqual(all.filter(({ key }) => key === latest))
  }
  // An empty project leaves nothing out: 0 needed rows equal 0 rows in all, so there is no `rest`.
  expect(manager.lists.shownRows('p2', { limit: 5 })).toEqual({ sessions: [] })
  expect(manager.lists.one('p2', latest)).toEqual([])
})

test('a removed conversation leaves nothing, not even while its agent does not answer', async () => {
  const forgotten: string[] = []
  const { db, manager, talk, agents, approvals, attachments, events } = setUp({
    forgetConversation: (key) => forgotten.push(key),
  })
  const kept = await talk(manager.create('p1'), true)
  const { key } = await talk(manager.create('p1'), false)
  const agent = agents[1] as ScriptedAgent
  // This interrupt never settles. `removeSession` does not await it, otherwise the removal would
  // hang here for good.
  agent.interrupt = () => new Promise(() => {})
  const image = { mediaType: 'image/png', data: 'AAAA' }
  const file = { name: 'a.txt', mediaType: '', data: 'AAAA' }
  // The turn of this conversation is still open, so the message has to wait. That gives the
  // removal a held message and stored attachments to clear away.
  const asked = manager.get(key)?.send('기다리는 말', { images: [image], files: [file] })
  const { images, files } =
    manager
      .get(key)
      ?.history()
      .find(({ id }) => id === asked)?.meta ?? {}
  expect(attachments.read(images?.[0]?.id)).toEqual(image)
  const card = approvals.create(key, 'Bash', '', {})

  // Both calls find the session before either has dropped it. The one that comes second to `drop`
  // returns early, which is why a single `session.removed` event is expected below.
  await Promise.all([manager.remove(key), manager.remove(key)])
  expect(agent.closed).toBe(true)
  expect([attachments.read(images?.[0]?.id), await attachments.readFile(files?.[0]?.id)]).toEqual([
    null,
    null,
  ])
  for (const table of ['messages', 'turns', 'approvals', 'held_messages']) {
    const left = db.prepare(`SELECT DISTINCT session_key FROM ${table}`).pluck().all()
    expect(left.filter((one) => one !== kept.key)).toEqual([])
  }
  expect(approvals.pending()).toEqual([])
  expect(events).toContainEqual({ type: 'approval.decided', approval: { ...card, status: 'interrupted' } })
  expect(events.filter(({ type }) => type === 'session.removed')).toEqual([{ type: 'session.removed', key }])
  expect(manager.get(key)).toBeUndefined()
  // `toContain` rather than an exact list, since `remove` calls `forgetConversation` once per
  // call, even when another call did the removing.
  expect(forgotten).toContain(key)
})

test.each(['remove', 'removeProject'] as const)(
  'the stop waits for %s, so that nothing comes back',
  async (method) => {
    const { manager, talk, agents, clock, db } = setUp()
    const session = await talk(manager.create('p1'), false)
    session.send('기다리는 말')
    const agent = agents[0] as ScriptedAgent
    // Closing now takes until the agent exits, which holds the removal open while `stop` is
    // called.
    agent.close = async () => void (await agent.exited)
    const removal = manager[method](method === 'remove' ? session.key : 'p1')
    // The count is read as soon as `stop` resolves. If `stop` did not wait for the removal,
    // messages would still be there at that moment.
    const left = manager.stop().then(() => db.prepare('SELECT count(*) FROM messages').pluck().get())
    await clock.advance(0)
    agent.end()
    expect(await left).toBe(0)
    await removal
  },
)

test('a conversation opened while its project is removed goes as well', async () => {
  const { db, manager, talk, agents } = setUp()
  await talk(manager.create('p1'), true)
  const removed = manager.removeProject('p1')
  // `removeProject` has already read its list of keys when this conversation is created. It is
  // found because the keys are read again after each round.
  manager.create('p1').send('나도')
  await removed
  expect(agents.map(({ closed }) => closed)).toEqual([true, true])
  expect(db.prepare('SELECT key FROM sessions').pluck().all()).toEqual([manager.zun.key])
})

test('a room works in its own folder or a linked one, and moves only when it has nothing to do', async () => {
  const { db, manager, talk, agents, clock } = setUp()
  const own = path.join(manager.zun.cwd, 'rooms', 'r1')
  const room = await talk(manager.room('r1'), false)
  expect(room).toMatchObject({ kind: 'room', cwd: own, checkout: false })
  expect(existsSync(own)).toBe(true)

  const linked = tempFolder()
  // The turn is still open, so the room keeps its session and folder although a linked folder is
  // given.
  expect(manager.room('r1', linked)).toBe(room)
  agents[0]?.answer('네')
  await clock.advance(0)
  const moved = manager.room('r1', linked)
  // Once idle, the room gets a new session in the linked folder. The history stays, but
  // `providerSessionId` is null, so the next agent does not resume the session from the old
  // folder.
  expect(moved).toMatchObject({ cwd: linked, checkout: true, providerSessionId: null })
  expect(agents[0]?.closed).toBe(true)
  expect(manager.get(moved.key)).toBe(moved)
  expect(texts(moved)).toEqual(['안녕', '네'])

  // A further manager on the same database and assistant folder shows that the link is stored and
  // not just held in memory.
  const again = setUp({ db, clock, zunDir: manager.zun.cwd }).manager
  expect(again.get('room:r1')).toMatchObject({ cwd: linked, checkout: true })
  rmSync(linked, { recursive: true })
  expect(again.room('r1', null).cwd).toBe(own)
  // The linked folder no longer exists, so asking for it again leads back to the room's own
  // folder.
  expect(again.room('r1', linked).cwd).toBe(own)
})

// Joined to the `rooms` folder, an empty id would give that folder itself, `..` its parent, and
// `a/../../b` a folder `b` beside `rooms`. The backslash is refused on every platform, not just
// where it separates folders.
test.each(['', '..', 'a/../../b', 'a\\b'])('a room called %j gets no folder', (id) => {
  expect(() => setUp().manager.room(id)).toThrow('not a room')
})

test('a check has a conversation for itself, which waits for its turn like others and takes no place', async () => {
  const { manager, talk, world, agents, clock, events } = setUp()
  for (let i = 0; i < 2; i++) await talk(manager.create('p1'), false)
  world.memory = FULL
  const heard: string[] = []
  const check = manager.check(tempFolder(), ({ type }) => heard.push(type))
  const before = events.length
  check.send('어때?')
  expect(check.waitsForSlot).toBe(true)
  world.memory = ROOMY
  // Nobody announces that memory is free again; the waiting check is tried anew within these 30
  // seconds.
  await clock.advance(30_000)
  expect(agents.at(-1)?.sent).toMatchObject([{ text: '어때?' }])
  expect(heard).toContain('message')
  // The events of a check go to its own listener, so the shared event list must not grow.
  expect(events).toHaveLength(before)
  expect(manager.get(check.key)).toBeUndefined()
  await manager.stop()
  // `get` does not know the check, but `stop` closes the sessions of checks too, so its agent does
  // not outlive the manager.
  expect(agents.at(-1)?.closed).toBe(true)
})

test('the assistant cannot be removed, but starts over with an empty conversation', async () => {
  const { manager, talk } = setUp()
  await talk(manager.zun, true)
  // The assistant is not of kind `project`, so `remove` skips the removal and its messages stay.
  await manager.remove(manager.zun.key)
  expect(texts(manager.zun)).toEqual(['안녕', '네'])
  expect(await manager.startOver()).toBe(true)
  expect(texts(manager.zun)).toEqual([])
})

test('a start takes up cut work and waiting messages, and drops those of removed projects', async () => {
  const first = setUp()
  const { manager, talk, dirs, db } = first
  dirs.set('gone', tempFolder())
  const cut = await talk(manager.create('p1'), false)
  cut.send('기다리는 말')
  const orphan = await talk(manager.create('gone'), false)
  orphan.send('잃는 말')
  await manager.stop()
  // The folder goes after the stop, so the held message is already stored when its project
  // disappears. The next start finds no session for the key and drops the message.
  dirs.delete('gone')

  const next = restart(first)
  next.manager.start()
  await next.clock.advance(0)
  // The pages may have read the conversation before `start`, so they get the message again.
  expect(next.events).toContainEqual({
    type: 'message',
    sessionKey: cut.key,
    message: expect.objectContaining({ text: '기다리는 말', meta: { queued: true } }),
  })
  // Cutting at the last `]` followed by a blank line leaves the plain request without the text put
  // before it. One agent has started, with the request to go on; the waiting message follows only
  // after that turn is answered.
  expect(next.agents.map(({ sent }) => sent.map(({ text }) => text.split(']\n\n').at(-1)))).toEqual([
    ['이어서 해 줘'],
  ])
  takeUp(next.agents[0] as ScriptedAgent)
  next.agents[0]?.answer('이어서 했어요')
  await next.clock.advance(0)
  expect(next.agents[0]?.sent.at(-1)?.text).toBe('기다리는 말')
  expect(db.prepare('SELECT count(*) FROM held_messages WHERE session_key = ?').pluck().get(orphan.key)).toBe(
    0,
  )
})

test('a full disk keeps nothing else from starting', async () => {
  const first = setUp()
  const { manager, talk, dirs, db } = first
  dirs.set('gone', tempFolder())
  const orphan = await talk(manager.create('gone'), false)
  orphan.send('잃는 말')
  await manager.stop()
  dirs.delete('gone')
  // The trigger makes each deletion of a held message fail, as a full disk would. `start` has to
  // log the error and carry on.
  db.exec(`CREATE TRIGGER full BEFORE DELETE ON held_messages BEGIN SELECT RAISE(ABORT, 'disk full'); END`)
  expect(() => restart(first).manager.start()).not.toThrow()
})

test('what an agent did or planned on its own at the end of the application is taken up, but not what had ended', async () => {
  const first = setUp()
  const { manager, talk, agents, clock } = first
  // All five conversations are at rest first, and the names follow the agents' indexes. What
  // happens next without any message from the person decides which of them are resumed.
  for (const _ of ['at work', 'has planned', 'has looked', 'looks every day', 'at rest'])
    await talk(manager.create('p1'), true)
  const plan = (name: string, input: object): AgentEvent => ({
    kind: 'activity',
    text: '',
    tool: { name, input },
  })
  agents[1]?.push(plan('ScheduleWakeup', { delaySeconds: 1800 }))
  agents[2]?.push(plan('ScheduleWakeup', { delaySeconds: 300 }))
  agents[3]?.push(plan('CronCreate', { cron: '0 9 * * *' }))
  await clock.advance(0)
  // After ten minutes the wakeup of 300 seconds is past, while the one of 1800 seconds is still to
  // come and the daily one repeats. With the agent that reports `running` just below, three
  // conversations have something to resume.
  await clock.advance(10 * 60_000)
  agents[0]?.push({ kind: 'running' })
  await clock.advance(0)
  await manager.stop()
  const next = restart(first)
  next.manager.start()
  const goOn = expect.stringMatching(/이어서 해 줘$/)
  expect(next.agents.map(({ sent }) => sent[0]?.text)).toEqual([goOn, goOn, goOn])
})

test('an agent that ends or fails while the application is about to end goes on with the next start', async () => {
  const first = setUp()
  const { manager, talk, agents, clock } = first
  for (const _ of ['ends', 'fails', 'has answered']) await talk(manager.create('p1'), false)
  // Must come before the agents end: an exit or failure after this call counts as cut off by the
  // end of the application. The third agent answers properly, so it has nothing to resume.
  manager.expectEnd()
  agents[0]?.end()
  agents[1]?.answer('프로세스가 끝났어요', { ok: false })
  agents[2]?.answer('네')
  await clock.advance(0)
  await manager.stop()
  const next = restart(first)
  next.manager.start()
  const goOn = expect.stringMatching(/이어서 해 줘$/)
  expect(next.agents.map(({ sent }) => sent[0]?.text)).toEqual([goOn, goOn])
})

test('a message that comes before the start is no cut work', async () => {
  const { manager, agents, clock, db } = setUp()
  const [taken, untaken] = [manager.create('p1'), manager.create('p1')]
  taken.send('하나')
  takeUp(agents[0] as ScriptedAgent)
  taken.send('바로', { now: true })
  untaken.send('둘')
  await clock.advance(0)
  // `start` looks for turns that an earlier run left open. The two turns here are open as well but
  // belong to this run, so they must stay `running` and get no request to go on.
  manager.start()
  expect([taken, untaken].map(texts)).toEqual([['하나', '바로'], ['둘']])
  expect(db.prepare('SELECT status FROM turns').pluck().all()).toEqual(['running', 'running'])
  expect(taken.held).toBe(0)
})

test('after the stop no agent starts and no timer runs, whoever was waiting', async () => {
  const { manager, talk, clock, world, agents } = setUp()
  manager.start()
  for (let i = 0; i < 2; i++) await talk(manager.create('p1'), false)
  world.memory = FULL
  const waiting = manager.create('p1')
  waiting.send('나도')
  expect(waiting.waitsForSlot).toBe(true)
  // There is room again before the stop, so nothing but the stop itself keeps the waiting
  // conversation from starting.
  world.memory = ROOMY
  await manager.stop()
  expect(clock.waiting).toBe(0)
  await clock.advance(HOUR)
  expect(agents).toHaveLength(2)
})

test('conversations that nobody used for three days are archived, until something is said again', async () => {
  const first = setUp()
  const { manager, clock, approvals, world } = first
  const [old, asking] = [manager.create('p1'), manager.create('p1')]
  // An open approval keeps this conversation out of the archive however old it is.
  approvals.create(asking.key, 'Bash', '', {})
  // 73 hours is just over the three days, which are 72 hours.
  await clock.advance(73 * HOUR)
  const used = await first.talk(manager.create('p1'), true)
  world.autoHide = false
  expect(manager.hideIdle()).toEqual([])
  world.autoHide = true
  expect(manager.hideIdle()).toEqual([old.key])
  expect(manager.hideIdle()).toEqual([])
  old.setArchived(false) // The person takes it out of the archive.
  // Taken out by hand, the conversation stays out, although its last use still lies more than
  // three days back.
  expect([manager.hideIdle(), old.view().archivedAt]).toEqual([[], null])

  await clock.advance(1)
  // A new message makes the conversation subject to archiving again, so after another 73 hours it
  // goes together with `used`.
  old.post('assistant', '새 소식')
  await used.close()
  await clock.advance(73 * HOUR)
  const next = restart(first)
  next.manager.start()
  // An archive time equal to the present moment proves that the sweep in `start` did it, not an
  // earlier one.
  const archived = (await next.manager.lists.all('p1')).filter(({ archivedAt }) => archivedAt === clock.now())
  expect(archived.map(({ key }) => key).sort()).toEqual([old.key, used.key].sort())
  expect(next.events.filter(({ type }) => type === 'session.changed')).toHaveLength(2)
})

test('when memory is short, the agent that has rested for longest makes room, unless it is to look again', async () => {
  const { manager, talk, world, agents, clock } = setUp()
  for (const rests of [false, true]) await talk(manager.create('p1'), rests)
  agents[1]?.push({ kind: 'activity', text: '', tool: { name: 'ScheduleWakeup', input: {} } })
  const first = await talk(manager.create('p1'), true)
  await talk(manager.create('p1'), true)
  await clock.advance(1)
  // Of the resting agents, 1 has planned a wakeup, and this message makes 2 more recently used
  // than 3. So 3 has rested for longest and is closed, while 0 is busy and 4 is the newcomer.
  first.post('system', '아직 써요')
  world.memory = FULL
  await talk(manager.create('p1'), false)
  expect(agents.map(({ closed }) => closed)).toEqual([false, false, false, true, false])
})

test('a busy processor frees no agent: the conversation waits and tries again', async () => {
  const { manager, talk, world, agents, clock } = setUp()
  for (const rests of [false, true]) await talk(manager.create('p1'), rests)
  world.memory = { ...ROOMY, cpu: 0.9 }
  const waiting = manager.create('p1')
  waiting.send('나도')
  // The assistant gets its agent even with a busy processor, as the third one, while the project
  // conversation goes on waiting.
  await talk(manager.zun, true)
  expect(agents).toHaveLength(3)
  world.memory = ROOMY
  await clock.advance(30_000)
  expect(agents.at(-1)?.sent).toMatchObject([{ text: '나도' }])
  // Agent 1 was at rest throughout and could have been closed, but that would free memory and not
  // the processor.
  expect(agents.every(({ closed }) => !closed)).toBe(true)
})

test('whoever waits begins when an agent ends: the person’s own work first, then the longest waiting', async () => {
  const { db, manager, talk, world, agents, clock } = setUp()
  for (let i = 0; i < 2; i++) await talk(manager.create('p1'), false)
  world.memory = FULL
  for (const text of ['스레드', '먼저', '나중']) {
    const session = manager.create('p1')
    // This row makes the first conversation a thread of another one, so it ranks behind the
    // person's own conversations although it has waited longest.
    if (text === '스레드') {
      db.prepare(
        `INSERT INTO coordinator_threads (id, coordinator, session_key, project_id, title, created_at)
         VALUES ('t', 'project:c', ?, 'p1', '', 0)`,
      ).run(session.key)
    }
    session.send(text)
    // Gives each conversation its own waiting time, so that the order among them is definite.
    await clock.advance(1)
  }
  agents[0]?.end()
  await clock.advance(0)
  agents[1]?.end()
  await clock.advance(0)
  // Memory stays full, so each of the two exits lets one conversation begin. The thread is still
  // waiting at the end.
  expect(agents.slice(2).map(({ sent }) => sent[0]?.text)).toEqual(['먼저', '나중'])
})

test('an agent that is ended because it does not react to a stop makes room at once', async () => {
  const { manager, talk, world, agents, clock } = setUp()
  const [stuck] = [await talk(manager.create('p1'), false), await talk(manager.create('p1'), false)]
  world.memory = FULL
  manager.create('p1').send('나도')
  // Without an answer to the interrupt, the stuck agent is ended within the ten seconds below, and
  // its place goes to the waiting conversation.
  Object.assign(agents[0] ?? {}, { interrupt: () => new Promise(() => {}) })
  const stopped = stuck.interrupt()
  await clock.advance(10_000)
  await stopped
  expect(agents.at(-1)?.sent).toMatchObject([{ text: '나도' }])
})

test('once no agent is left, the agent program shows the person’s own login again', async () => {
  const restores: (() => void)[] = []
  const { manager, talk, agents, clock } = setUp({
    // Each restore stays open until the test resolves it, which makes visible whether calls
    // overlap and whether `stop` waits.
    restoreDisplay: () => new Promise((resolve) => restores.push(() => resolve('restored'))),
  })
  for (const name of ['ann', 'ben']) await manager.zun.deps.accounts.add(writeLogin(name))
  await talk(manager.zun, true)
  await talk(manager.create('p1'), false)
  expect(manager.accountsInUse().size).toBe(1)
  agents[0]?.end()
  await clock.advance(0)
  // The child with the other login is about to start.
  agents[1]?.answer('', { ok: false, error: 'rate_limit' })
  await clock.advance(0)
  // The rate limit moves the conversation to the other login with a third agent. The display must
  // not be restored in between, although no other agent is left at that moment.
  expect([agents.length, restores.length]).toEqual([3, 0])

  agents[2]?.end()
  await clock.advance(0)
  await talk(manager.zun, true)
  let stopped = false
  const stop = manager.stop().then(() => {
    stopped = true
  })
  await clock.advance(0)
  // Two restores are due, one from the exit of agent 2 and one from the stop. The second waits for
  // the first, since both rewrite the same configuration file, and `stop` waits for both.
  expect([restores.length, stopped]).toEqual([1, false])
  restores[0]?.()
  await clock.advance(0)
  restores[1]?.()
  await stop
})
