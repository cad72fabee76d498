/*
 * Plays whole handoffs with scripted agents, a clock moved by hand and a temporary database.
 * longConversation stops where the handoff is due, and conversationWritingNote goes on until the
 * agent has read the request for the note; a test then answers with a note and finds the new
 * conversation through nextOf. After agent events are pushed, advance(0) lets them take effect
 * before the assertions. The later tests restart the application on the same data, and the last
 * one does so from a snapshot of many moments in one handoff.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ChatMessage } from '@pelmoria/contract'
import { describe, expect, test } from 'vitest'
import { FULL, restart, setUp } from '../../../testing/manager-fixture'
import type { ScriptedAgent } from '../../../testing/scripted-agent'
import { takeUp } from '../../../testing/session-fixture'
import { tempDb, tempFolder } from '../../../testing/temp-db'
import { watchedDb } from '../../../testing/watched-db'
import { PcPaths, SecretPaths } from '../../approvals'
import { openDb } from '../../core'
import type { Session } from '../session'
import { handoffNow, handoffSkip } from './due'
import { HANDOFF_REFUSALS } from './texts'

/**
 * The smallest context that is handed over: isEligible compares with >=, so 300,000 tokens are
 * enough and 299,999 are not.
 */
const LONG = 300_000
const QUIET_MS = 2 * 60_000
/**
 * Begins with a heading, so cleanNote leaves it whole and the tests can look for it word for word.
 */
const NOTE = '## 목표\n가게를 연다'

type SetUp = ReturnType<typeof setUp>

/** A conversation whose agent has just answered, with a context of so many tokens. */
const longConversation = async (own: SetUp, tokens = LONG) => {
  const session = await own.talk(own.manager.create('p1'), false)
  const agent = own.agents.at(-1) as ScriptedAgent
  // The size is reported before the answer, so it is already known when the turn has ended and the
  // conversation is idle.
  agent.push({ kind: 'context', tokens })
  agent.answer('열었어요')
  await own.clock.advance(0)
  return { session, agent }
}

/** The same conversation after its agent has read the request for the note. */
const conversationWritingNote = async (own: SetUp) => {
  const { session, agent } = await longConversation(own)
  // The whole delay passes, so the timer of armHandoff fires and the request for the note goes
  // out.
  await own.clock.advance(QUIET_MS)
  takeUp(agent)
  await own.clock.advance(0)
  return { session, agent }
}

const nextOf = ({ manager }: SetUp, session: Session): Session => {
  const { handoff } = session.view()
  // The view names the new conversation only when the handoff is done and that conversation still
  // exists. In other cases the error prints the state that was reached instead.
  const next = manager.get((handoff?.state === 'done' && handoff.to) || '')
  if (!next) throw new Error(`not handed over: ${JSON.stringify(handoff)}`)
  return next
}

const shown = ({ role, text, meta }: ChatMessage) => ({ role, text, ...(meta && { meta }) })

test('a long conversation goes on in a new one, whose agent begins with the note', async () => {
  const own = setUp()
  const { manager, agents, clock, events } = own
  const { session, agent } = await longConversation(own)
  expect(session.view().handoff).toEqual({ state: 'due', dueAt: clock.now() + QUIET_MS })
  await clock.advance(QUIET_MS)
  expect(session.view().handoff).toEqual({ state: 'writing' })
  expect(session.turn).toMatchObject({ tag: 'handoff', network: 'unattended' })
  expect(agent.sent.at(-1)?.text).toMatch(/^\[pelmoria 인계\] .* 3,000자 안.*`## 목표` · `## 지금 상태`/s)

  takeUp(agent)
  // Even a message that is to go out now is held back during the note turn, so it can't mix with
  // the note.
  session.send('색은 초록으로', { now: true })
  expect(session.held).toBe(1)
  // The sentence before the heading is the agent's introduction. cleanNote drops it, so the
  // history of the new conversation shows NOTE alone.
  agent.answer(`다 적었어요.\n\n${NOTE}`)
  await clock.advance(0)

  const next = nextOf(own, session)
  const link = { key: next.key, title: '안녕 · 이어서' }
  const back = { key: session.key, title: '안녕' }
  // The order matters: finishNoteTurn stores the outcome before the held message goes out, so the
  // person reads about the move first.
  expect(session.history().slice(-2).map(shown)).toEqual([
    {
      role: 'system',
      text: '대화가 길어져 새 대화 "안녕 · 이어서"로 이어 가요 · 다음 말부터는 거기서 해 주세요. 이 대화는 그대로 남아 있어요.',
      meta: { kind: 'handoff', handoff: link },
    },
    { role: 'user', text: '색은 초록으로' },
  ])
  // The held message was written to the old conversation and goes to its agent, not to the new
  // one.
  expect(agent.sent.at(-1)?.text).toBe('색은 초록으로')

  expect(next.view()).toMatchObject({ title: link.title, provider: { id: 'claude' } })
  expect(next.history().map(shown)).toEqual([
    {
      role: 'system',
      text: `대화 "안녕"에서 이어 왔어요 · 아래는 그 대화가 남긴 인계 메모예요. AI가 바로 읽고, 파일·브랜치가 맞는지 확인한 뒤 다음 할 일을 이어서 해요.\n\n${NOTE}`,
      meta: { kind: 'handoff', handoff: back },
    },
    { role: 'user', text: expect.any(String), meta: { kind: 'handoff', handoff: back } },
  ])
  // One message carries both the seed with the note and the request to begin, so the new agent
  // can't start on one without the other.
  expect(agents[1]?.sent.map(({ text }) => text)).toEqual([
    expect.stringMatching(
      /^\[pelmoria 인계: 대화 "안녕"이 .*\]\n## 목표\n가게를 연다\n\[메모 끝 — .*\]\n\n\[pelmoria 인계 — 사용자는 아직/s,
    ),
  ])
  expect(next.turn).toMatchObject({ tag: 'handoff-start', network: 'unattended' })
  expect(events).toContainEqual(
    expect.objectContaining({ type: 'session.changed', session: expect.objectContaining({ key: next.key }) }),
  )

  // The stored handoff keeps its toKey, but the session behind it can no longer be found, so the
  // view drops the link and still says done. The restart shows that the same holds when the
  // handoff is read from the database.
  await manager.remove(next.key)
  expect(session.view().handoff).toEqual({ state: 'done' })
  expect(restart(own).manager.get(session.key)?.view().handoff).toEqual({ state: 'done' })
})

test('a note by an agent that has read what others wrote makes the next one as careful', async () => {
  const own = setUp()
  const session = await own.talk(own.manager.create('p1'), false)
  const agent = own.agents.at(-1) as ScriptedAgent
  agent.answer('안녕하세요')
  await own.clock.advance(0)
  session.send('메일을 정리해 줘', { network: 'unattended' })
  takeUp(agent)
  // The origin becomes stricter in the middle of the turn. startHandoff later reads it from
  // lastNetwork and sends the request for the note as exposed instead of unattended.
  session.makeOriginStricter('exposed')
  agent.push({ kind: 'context', tokens: LONG })
  agent.answer('정리했어요')
  await own.clock.advance(0)
  await own.clock.advance(QUIET_MS)
  takeUp(agent)
  // This command would record a lesson. In a note turn that follows others, Bash is refused before
  // handoffVerdict looks at the command, so the wording of the command makes no difference.
  const record = { command: 'uv run --quiet --script /experience.py record cue lesson' }
  const secrets = new SecretPaths(new PcPaths(session.cwd), {})
  expect(session.refuseInHandoff('Bash', record, secrets)).toBe(HANDOFF_REFUSALS.lesson)
  agent.answer(NOTE)
  await own.clock.advance(0)
  // startHandoffTurn takes the stricter of unattended and the stored origin of the note, so the
  // caution survives the move into another conversation.
  expect(nextOf(own, session).turn).toMatchObject({ tag: 'handoff-start', network: 'exposed' })
})

describe('a handoff is due', () => {
  // A row holds the title, whether the handoff becomes due, a step that sets up the circumstance,
  // and the context size, which is LONG when left out.
  test.each<[string, boolean, (own: SetUp, session: Session) => void, number?]>([
    ['for a conversation as long as that', true, () => {}],
    ['for none that is one token shorter', false, () => {}, LONG - 1],
    [
      'while only a question of the project’s manager waits',
      true,
      ({ approvals }, { key }) => approvals.create(key, 'pelmoria_pm_ask', '', {}),
    ],
    ['not while a card waits', false, ({ approvals }, { key }) => approvals.create(key, 'Bash', '', {})],
    [
      'not when the person has switched it off',
      false,
      ({ world }) => Object.assign(world, { handoffAuto: false }),
    ],
    [
      'not for the thread of another conversation',
      false,
      ({ db }, { key }) =>
        db
          .prepare(
            `INSERT INTO coordinator_threads (id, coordinator, session_key, project_id, title, created_at)
             VALUES ('t', 'project:c', ?, 'p1', '', 0)`,
          )
          .run(key),
    ],
  ])('%s', async (_, due, prepare, tokens = LONG) => {
    const own = setUp()
    const session = await own.talk(own.manager.create('p1'), false)
    // Runs while the first turn is still open, so the circumstance is in place before the
    // conversation becomes idle and the handoff is considered.
    prepare(own, session)
    own.agents[0]?.push({ kind: 'context', tokens })
    own.agents[0]?.answer('네')
    await own.clock.advance(0)
    expect(session.view().handoff?.state).toBe(due ? 'due' : undefined)
  })

  test('not while threads or the agent’s own commands are at work for it', async () => {
    const own = setUp({ threadsBusy: () => true })
    expect((await longConversation(own)).session.view().handoff).toBeUndefined()

    const other = setUp()
    const { session, agent } = await longConversation(other)
    // The handoff is already due when the command starts. The delay then passes in full, which
    // shows that an obstacle arising during the wait stops the handoff too.
    agent.push({ kind: 'background', ids: ['build'] })
    await other.clock.advance(0)
    await other.clock.advance(QUIET_MS)
    expect(session.view().handoff).toBeUndefined()
    // With no command left and the agent idle, the handoff is announced again: an obstacle
    // postpones it and does not cancel it.
    agent.push({ kind: 'background', ids: [] }, { kind: 'idle' })
    await other.clock.advance(0)
    expect(session.view().handoff?.state).toBe('due')
  })

  test('not while its agent has planned to look again', async () => {
    const own = setUp()
    const { session, agent } = await longConversation(own)
    // The wake-up is planned after the handoff was announced, so this too covers a change during
    // the delay.
    agent.push({
      kind: 'activity',
      text: '',
      tool: { name: 'ScheduleWakeup', input: { delaySeconds: 1200 } },
    })
    await own.clock.advance(0)
    await own.clock.advance(QUIET_MS)
    expect(session.view().handoff).toBeUndefined()
  })

  test('until the person says something, and then again, but never after they refused', async () => {
    const own = setUp()
    const { session, agent } = await longConversation(own)
    session.send('잠깐')
    expect(session.view().handoff).toBeUndefined()
    takeUp(agent)
    agent.answer('네')
    // The message ended the first wait and the answer began a new one with the full delay. One
    // millisecond before its end the person can still skip.
    await own.clock.advance(QUIET_MS - 1)
    expect(handoffSkip(session)).toBe(true)
    // After the skip no wait is left, so both calls return false instead of throwing or starting
    // anything.
    expect([handoffSkip(session), handoffNow(session)]).toEqual([false, false])

    // Another turn and another full delay change nothing, because isEligible requires
    // session.handoff to be null and it now holds the skipped status.
    session.send('계속')
    takeUp(agent)
    agent.answer('네')
    await own.clock.advance(QUIET_MS)
    expect(session.view().handoff).toEqual({ state: 'skipped' })
    expect(session.busy).toBe(false)
  })

  test('and begins at once when the person wants it to', async () => {
    const { session } = await longConversation(setUp())
    expect(handoffNow(session)).toBe(true)
    expect(session.turn?.tag).toBe('handoff')
  })

  test('never for another AI', async () => {
    const { manager } = setUp()
    // A fresh conversation is enough here, since checkProvider throws before either function looks
    // at whether a handoff is due.
    const codex = manager.create('p1', { provider: 'codex' })
    expect(() => handoffNow(codex)).toThrow('자동 인계은(는) Claude 대화에서만 돼요')
    expect(() => handoffSkip(codex)).toThrow('Claude')
  })
})

// The endings take different ways to the same result: a turn that is not done, a note that is
// empty after trimming, and a new conversation that can't be opened. In each, finishNoteTurn falls
// back to storeFailure.
test.each<[string, (agent: ScriptedAgent, own: SetUp) => void]>([
  ['stopped', (agent) => agent.answer('## 목표', { ok: false })],
  ['empty', (agent) => agent.answer(' ')],
  [
    'written for a project that has gone',
    (agent, { dirs }) => {
      // The note itself is good here. openNextConversation returns null whether open() gives null
      // or throws, so the handoff fails without an error reaching the test.
      dirs.clear()
      agent.answer(NOTE)
    },
  ],
])('when the note is %s, the conversation says so and stays', async (_, end) => {
  const own = setUp()
  const { session, agent } = await conversationWritingNote(own)
  end(agent, own)
  await own.clock.advance(0)
  expect(session.view().handoff).toEqual({ state: 'failed' })
  expect(session.history().at(-1)).toMatchObject({
    text: '인계하지 못했어요 · 입력창 옆 칩의 버튼으로 직접 새 대화로 이어 갈 수 있어요',
    meta: { kind: 'handoff' },
  })
  // No row of a half-opened conversation may remain after the failure.
  expect(own.db.prepare('SELECT count(*) FROM sessions').pluck().get()).toBe(2) // with the assistant's conversation
})

test('a note is passed on from its first heading to its six thousandth character', async () => {
  const own = setUp()
  const { session, agent } = await conversationWritingNote(own)
  // The heading and its line break are 6 characters, so 7006 remain once the introduction is gone,
  // and the cut brings them to 6000.
  agent.answer(`먼저 한마디.\n## 목표\n${'가'.repeat(7000)}`)
  await own.clock.advance(0)
  // The message has the announcement, a blank line and then the note. Splitting at blank lines
  // gives the whole note because this one contains none.
  const [, note = ''] = nextOf(own, session).history()[0]?.text.split('\n\n') ?? []
  expect([note.length, note.slice(0, 6)]).toEqual([6000, '## 목표\n'])
})

describe('the first message of the person takes the note along', () => {
  const text = (agent?: ScriptedAgent) => agent?.sent.map((sent) => sent.text)

  test('when the agent was not to begin by itself', async () => {
    const own = setUp()
    const { session, agent } = await conversationWritingNote(own)
    // Switched off after the note turn has begun: the handoff still completes, but the new agent
    // has to wait for the person.
    own.world.handoffAuto = false
    agent.answer(NOTE)
    await own.clock.advance(0)
    const next = nextOf(own, session)
    expect(next.busy).toBe(false)
    // A message from a colleague starts a turn without using up the note, which stays reserved for
    // the first message of the person.
    next.receive('빌드가 깨졌어요', '동료')
    const second = own.agents[1] as ScriptedAgent
    takeUp(second)
    second.answer('고쳤어요')
    await own.clock.advance(0)
    next.send('이어서')
    takeUp(second)
    second.answer('네')
    await own.clock.advance(0)
    next.send('더')
    // The note comes once, in front of the person's first message; the colleague's message before
    // it and the person's next one go out as written.
    expect(text(second)).toEqual(['빌드가 깨졌어요', expect.stringMatching(/## 목표.*\]\n\n이어서$/s), '더'])
  })

  test('when it comes while the agent waits for a place', async () => {
    const own = setUp()
    const { session, agent } = await conversationWritingNote(own)
    await own.talk(own.manager.create('p1'), false)
    // Without free memory the new agent gets no place, so its automatic first turn is still
    // waiting when the person writes.
    own.world.memory = FULL
    agent.push({ kind: 'background', ids: ['build'] }) // so that the conversation does not release its child
    agent.answer(NOTE)
    await own.clock.advance(0)
    const next = nextOf(own, session)
    expect(next.waitsForSlot).toBe(true)
    next.send('초록으로')
    // The person's message takes the place of the automatic request, which therefore leaves no
    // trace in the history.
    expect(next.history().map(({ role, text }) => [role, text])).toEqual([
      ['system', expect.any(String)],
      ['user', '초록으로'],
    ])
    own.world.memory = { ...FULL, available: 2 ** 40 }
    await own.clock.advance(30_000)
    expect(text(own.agents.at(-1))).toEqual([expect.stringMatching(/## 목표.*\]\n\n초록으로$/s)])
  })
})

test('a new agent that was lost before anybody knew its record is told the note again', async () => {
  const own = setUp()
  const { session, agent } = await conversationWritingNote(own)
  own.world.handoffAuto = false
  agent.answer(NOTE)
  await own.clock.advance(0)
  nextOf(own, session).send('초록으로')
  const [, lost] = own.agents
  // The agent picks the message up but never sends init, so no session id is stored with which its
  // conversation could be resumed.
  lost?.push({ kind: 'running' }, { kind: 'picked-up', id: lost.sent[0]?.id ?? '' })
  await own.clock.advance(0)

  const again = restart(own)
  again.manager.start()
  // A single agent starts, since the old conversation has nothing left to do. Its one message
  // repeats the note and the person's words and then asks it to go on.
  expect(again.agents.map(({ sent }) => sent.map(({ text }) => text))).toEqual([
    [expect.stringMatching(/## 목표.*사용자: 초록으로.*이어서 해 줘$/s)],
  ])
})

test('a new agent that the person stopped does not begin by itself at the next start', async () => {
  const own = setUp()
  const { session, agent } = await conversationWritingNote(own)
  agent.answer(NOTE)
  await own.clock.advance(0)
  // Stopping ends the turn tagged handoff-start, and handoffTurnEnded then calls handoffStartDone.
  // The start is no longer owed, so the restart brings up no agent.
  await nextOf(own, session).interrupt()
  const again = restart(own)
  again.manager.start()
  expect(again.agents).toHaveLength(0)
})

test('killed at any point, the work goes on in one place, and the note reaches its agent once', {
  timeout: 30_000,
}, async () => {
  const db = tempDb()
  const heard: string[] = []
  const moments: { image: Buffer; heard: string[] }[] = []
  // Each snapshot pairs the database with a copy of what the agents had read by then. The copy is
  // needed because heard goes on growing.
  const own = setUp({
    db: watchedDb(db, () => moments.push({ image: db.serialize(), heard: [...heard] })),
  })
  const { clock, agents } = own
  const { session, agent } = await longConversation(own)
  // Drops the snapshots of the preparation, so the first one kept falls in the handoff itself.
  moments.length = 0

  const answer = async (agent: ScriptedAgent, text: string) => {
    const { id, text: told } = agent.sent.at(-1) as ScriptedAgent['sent'][number]
    // Until a new agent's session id is known, what it has read is lost if it ends.
    const hasRecord = agent.sent.length > 1
    // An agent with a record keeps what it reads, so the text counts as heard before the pick-up
    // is written. A snapshot of that very write must already include it.
    if (hasRecord) heard.push(told)
    agent.push({ kind: 'running' }, { kind: 'picked-up', id })
    await clock.advance(0)
    // For a new agent the text counts only after the pick-up, and before init makes its record
    // known. Snapshots up to here expect the restart to tell it again.
    if (!hasRecord) heard.push(told)
    agent.push({ kind: 'init', providerSessionId: `record-${agents.indexOf(agent)}` })
    agent.answer(text)
    await clock.advance(0)
  }
  await clock.advance(QUIET_MS)
  // Written while the old agent is busy with the note, so it has to survive a kill while waiting.
  session.send('기다리는 말')
  await answer(agent, NOTE)
  const next = nextOf(own, session)
  await answer(agents[1] as ScriptedAgent, '이어서 했어요')
  await answer(agent, '네')
  next.send('마지막 말')
  await answer(agents[1] as ScriptedAgent, '네')
  // Guards against a loop below that passes because it had hardly any snapshots to check.
  expect(moments.length).toBeGreaterThan(25)

  const ends = new Set<string>()
  for (const { image, heard } of moments) {
    const file = join(tempFolder(), 'engine.db')
    writeFileSync(file, image)
    const copy = openDb(file)
    const again = restart({ ...own, db: copy })
    again.manager.start()
    // The first round looks at all conversations and later ones at those still busy, until the
    // work resumed by the restart has ended.
    for (let busy = again.manager.sessions; busy.length > 0; busy = busy.filter((one) => one.busy)) {
      for (const { child } of busy.filter((one) => one.busy)) {
        takeUp(child as ScriptedAgent)
        ;(child as ScriptedAgent).answer('뒤의 답')
      }
      await clock.advance(0)
    }

    // What was read before the kill and what the restarted agents were sent together show whether
    // a text was lost or told twice.
    const told = [...heard, ...again.agents.flatMap(({ sent }) => sent.map(({ text }) => text))]
    const times = (part: string) => told.filter((text) => text.includes(part)).length
    const old = again.manager.get(session.key)
    const state = old?.view().handoff?.state ?? 'none'
    const opened = copy.prepare('SELECT 1 FROM sessions WHERE key = ?').get(next.key) !== undefined
    const said = (part: string) => old?.history().filter(({ text }) => text.includes(part)).length
    ends.add(state)
    // With the new conversation in the snapshot this must be true, 1, 1, and without it false, 0,
    // 0. A mix would mean that a kill can split the handoff between the two conversations.
    expect([state === 'done', times(NOTE), said('이어 가요 ·')]).toEqual([
      opened,
      Number(opened),
      Number(opened),
    ])
    expect(said('인계하지 못했어요')).toBe(Number(state === 'failed'))
    for (const text of ['기다리는 말', '마지막 말']) {
      const written = copy.prepare('SELECT count(*) FROM messages WHERE text = ?').pluck().get(text)
      // A message reaches an agent as often as it is stored: not at all in snapshots taken before
      // it was written, and once afterwards.
      expect(times(text)).toBe(written)
    }
    copy.close()
  }
  // A set keeps the order of insertion, so the early snapshots end as failed and the later ones as
  // done, with no other state at any moment.
  expect([...ends]).toEqual(['failed', 'done'])
})
