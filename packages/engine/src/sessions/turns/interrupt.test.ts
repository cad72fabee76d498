/*
 * Plays conversations against a simulated agent to pin down what stopping, taking back and
 * dropping messages leave behind. A test sends messages, feeds the agent's events by hand with
 * `takeUp`, `push` and `answer`, and lets `settle` work them off before it looks at the
 * transcript, the queue or the texts sent to the agent. The order of these calls is the point of
 * most cases, since a message that is held, sent, picked up or answered is treated differently by
 * the same stop.
 */
import { mkdirSync, rmdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { PIXEL } from '../../../testing/pixel'
import { openSession, takeUp } from '../../../testing/session-fixture'
import { restoreHeld, resumeAfterRestart } from './after-restart'

test('stop ends the running turn and lets the next message begin', async () => {
  const { session, agent, settle, transcript, log, of } = openSession()
  session.send('하나')
  takeUp(agent())
  await settle()
  session.send('둘')
  // Both calls find the same turn, because it lasts until the agent reports its end. The second
  // call repeats the stop, yet only one `turn.ended` may come out of it.
  await Promise.all([session.interrupt(), session.interrupt()]) // pressed twice
  expect(log).toContain('approvals closed')
  // This failed result ends the stopped turn. Only then does the held second message go out, which
  // makes two sent messages below.
  agent().answer('', { ok: false })
  await settle()
  expect(of('turn.ended')).toMatchObject([{ status: 'interrupted' }])
  expect(transcript()).toEqual(['user: 하나', 'user: 둘'])
  expect(agent().sent).toHaveLength(2)
})

test('a stop that came before the agent had begun is repeated when it begins', async () => {
  const { session, agent, settle } = openSession()
  session.send('하나')
  await session.interrupt()
  expect(agent().interrupts).toBe(1)
  takeUp(agent())
  await settle()
  // The agent is stopped at "running" and at "picked-up": only "picked-up" shows that the program sends such events.
  expect(agent().interrupts).toBe(3)
})

test('an agent that does not react to a stop is ended, and another one goes on', async () => {
  const { session, agent, agents, started, clock, settle, transcript } = openSession()
  session.send('하나')
  takeUp(agent(), 'record')
  await settle()
  session.send('둘')
  // The promise never settles, so only the time limit on the test clock can end the wait.
  agent().interrupt = () => new Promise(() => {})
  const stops = [session.interrupt(), session.interrupt()]
  await clock.advance(10_000)
  await Promise.all(stops)
  // The first agent was closed and a second one started for the message that was still held.
  expect(agents.map(({ closed }) => closed)).toEqual([true, false])
  // The new agent continues the record that the first one reported, so the earlier conversation is
  // not lost.
  expect(started[1]).toMatchObject({ resume: 'record' })
  takeUp(agent())
  agent().answer('2')
  await settle()
  expect(transcript()).toEqual(['user: 하나', 'user: 둘', 'assistant: 2'])
  expect(session).toMatchObject({ phase: 'idle', turn: null })
})

test('an agent that never got a stopped message hears of it with the next one', async () => {
  const { session, agent, settle } = openSession()
  session.setProvider('codex')
  // Neither message is taken up before its stop, so nothing shows that the agent has read them.
  for (const text of ['하나', '둘']) {
    session.send(text)
    await session.interrupt()
    agent().answer('', { ok: false })
    await settle()
  }
  session.send('셋')
  // One note quotes both stopped messages in their order, and the new message follows at the very
  // end.
  expect(agent().sent.at(-1)?.text).toMatch(/^\[pelmoria 메모: .*멈췄어요[^[]*하나[^[]*둘\n\[메모 끝[^[]*셋$/)
  // Now the message is taken up before the stop. The agent knows it, so the next text goes out
  // bare.
  takeUp(agent())
  await session.interrupt()
  agent().answer('', { ok: false })
  await settle()
  session.send('넷')
  expect(agent().sent.at(-1)?.text).toBe('넷')
})

test('Gemini, which forgets what it did not answer to the end, hears it again with the next message', async () => {
  const { session, agent, settle } = openSession()
  session.setProvider('gemini')
  session.send('이 그림 설명해 줘', { images: [PIXEL] })
  takeUp(agent())
  agent().answer('지금은 너무 바빠요', { ok: false })
  await settle()
  // A slash command is sent without the note about the failed message. The note is not used up by
  // this and still comes with a later message.
  session.send('/memory')
  expect(agent().sent.at(-1)?.text).toBe('/memory')
  takeUp(agent())
  agent().answer('없어요')
  await settle()
  session.send('취소할 말')
  await session.interrupt(true)
  agent().answer('', { ok: false })
  await settle()
  session.send('다시')
  // The pattern forbids the first character of the message taken back, so a note that mentioned
  // that message would fail here. The unanswered picture is sent along again.
  expect(agent().sent.at(-1)).toMatchObject({
    text: expect.stringMatching(/이 그림 설명해 줘\nAI: 지금은 너무 바빠요\n[^취]*다시\n\n\[첨부 이미지\]/),
    images: [PIXEL],
  })
  takeUp(agent())
  agent().answer('새예요')
  await settle()
  session.send('고마워')
  // A successful answer settles what was repeated, so neither words nor picture are sent once
  // more.
  expect(agent().sent.at(-1)).toMatchObject({ text: '고마워', images: [] })

  takeUp(agent())
  agent().answer('네')
  await settle()
  session.send('깨진 그림', { images: [PIXEL] })
  takeUp(agent())
  // A refusal differs from the failure above: the words are quoted next time, but the picture is
  // left out, as it would be refused again.
  agent().answer('못 읽는 그림이에요', { ok: false, refused: true })
  await settle()
  session.send('그럼 말고')
  expect(agent().sent.at(-1)).toMatchObject({ text: expect.stringMatching(/> 깨진 그림/), images: [] })
})

test('GPT, which forgets what its service refused, hears the words of it with the next message', async () => {
  const { session, agent, settle } = openSession()
  session.setProvider('codex')
  session.send('깨진 그림', { images: [PIXEL] })
  takeUp(agent())
  // The message was taken up, which is enough after a plain stop. With `refused` it has to be told
  // again all the same.
  agent().answer('못 읽는 그림이에요', { ok: false, refused: true })
  await settle()
  session.send('그럼 말고')
  expect(agent().sent.at(-1)).toMatchObject({ text: expect.stringMatching(/> 깨진 그림/), images: [] })
})

test('a message that came too early is told once, also when another was put into the turn that told it', async () => {
  const { session, agent, settle, cwd } = openSession()
  // Without its folder the conversation cannot give the first message to an agent, so that message
  // is told with the second one.
  rmdirSync(cwd)
  session.send('하나')
  await settle()
  mkdirSync(cwd)
  session.send('둘')
  expect(agent().sent[0]?.text).toMatch(/하나.*둘$/s)
  takeUp(agent())
  // This one joins the turn whose message carried the note. Neither of the two answers that follow
  // may bring the note back.
  session.send('셋', { now: true })
  agent().answer('둘이에요')
  await settle()
  takeUp(agent())
  agent().answer('셋이에요')
  await settle()
  session.send('넷')
  expect(agent().sent.at(-1)?.text).toBe('넷')
})

test('an agent that replaces one which died at its start hears what was said to that one', async () => {
  const { session, agent, settle } = openSession()
  session.send('하나')
  // The agent ends before it has taken anything up, so its replacement must be told the first
  // message too.
  agent().end()
  await settle()
  session.send('다시 해 줘')
  expect(agent().sent[0]?.text).toMatch(/하나.*다시 해 줘$/s)
})

test('taking back returns what the agent has not worked on, and leaves no trace of it', async () => {
  const { session, agent, settle, transcript, of } = openSession()
  session.send('하나')
  session.send('둘')
  session.send('맡긴 일', { tag: 'thread:1', network: 'coordinated', sticky: true })
  session.send('셋')
  takeUp(agent())
  await settle()
  // The running turn counts as untouched although it was taken up, since it has no answer or step
  // yet. Its text comes first, then those of the queue. The tagged message is not the person's, so
  // it stays and runs next.
  expect(await session.interrupt(true)).toEqual(['하나', '둘', '셋'])
  expect(of('message.removed')).toHaveLength(3)
  // The late answer belongs to a turn that was taken back, so it must not appear in the
  // transcript.
  agent().answer('벌써 시작했어요', { ok: false })
  await settle()
  expect(transcript()).toEqual(['user: 맡긴 일'])
})

test('what was said during the turn and is not read yet comes back too, in its order', async () => {
  const { session, agent, settle, transcript } = openSession()
  session.send('하나')
  takeUp(agent())
  await settle()
  for (const text of ['둘', '셋', '넷']) session.send(text, { now: true })
  // The second message is now read and part of the turn, so it can no longer be withdrawn. The
  // other two are put back at the front of the queue, latest first, which restores their order.
  agent().push({ kind: 'picked-up', id: agent().sent[1]?.id ?? '' })
  await settle()
  expect(await session.interrupt(true)).toEqual(['셋', '넷'])
  agent().answer('', { ok: false, answers: [agent().sent[0]?.id ?? ''] })
  await settle()
  expect(transcript()).toEqual(['user: 하나', 'user: 둘'])
  expect(session).toMatchObject({ phase: 'idle', turn: null })
})

test('what was said while the answer was on its way is taken back like the rest', async () => {
  const { session, agent, settle, transcript } = openSession()
  session.send('하나')
  takeUp(agent())
  await settle()
  agent().answer('1')
  session.send('둘', { now: true })
  // The event arrives before the promise resolves. By then the message has begun a turn of its own
  // and the withdrawal has ended it, so `withdrawUnread` finds it neither held nor running and
  // must hold it again to take it back.
  agent().withdraw = async (id) => {
    agent().push({ kind: 'withdrawn', id })
    await settle() // real programs report it before they answer
    return true
  }
  expect(await session.interrupt(true)).toEqual(['둘'])
  agent().push({ kind: 'idle' })
  await settle()
  expect(transcript()).toEqual(['user: 하나', 'assistant: 1'])
})

test('what is not read yet when the person stops begins the next turn, in which it can be stopped too', async () => {
  const { session, agent, settle, transcript, db } = openSession()
  session.send('하나')
  takeUp(agent())
  await settle()
  session.send('둘', { now: true })
  session.send('셋', { now: true })
  const [first, second, third] = agent().sent.map(({ id }) => id)
  await session.interrupt()
  // Only the first message is answered, so the agent still has the other two to read.
  agent().push({ kind: 'result', ok: false, text: '', error: null, resetsAt: null, answers: [first ?? ''] })
  await settle()
  const waiting = db.prepare('SELECT text FROM held_messages').pluck()
  expect(waiting.all()).toEqual(['둘', '셋'])
  // The stop applied to the earlier turn alone. If the mark carried over, this turn would look
  // stopped already.
  expect(session).toMatchObject({ phase: 'running', turn: { interrupted: false } })

  agent().push({ kind: 'picked-up', id: second ?? '' }, { kind: 'picked-up', id: third ?? '' })
  agent().answer('2와 3', { answers: [second ?? '', third ?? ''] })
  await settle()
  expect(transcript()).toEqual(['user: 하나', 'user: 둘', 'user: 셋', 'assistant: 2와 3'])
  // The agent had both messages from the start, so the new turn must not send them a second time.
  expect(agent().sent).toHaveLength(3)
  expect(waiting.all()).toEqual([])
  expect(session).toMatchObject({ phase: 'idle', turn: null })
})

test('what was stopped or taken back is not taken up again after a restart', async () => {
  for (const takeBack of [false, true]) {
    const { session, agent, settle, db, cwd } = openSession()
    session.send('하나')
    if (takeBack) takeUp(agent())
    await settle()
    await session.interrupt(takeBack)
    // A second session on the same database and folder plays the restart. The first agent never
    // confirmed its stop, so the result rests on what `interrupt` stored at once.
    const next = openSession({ db, cwd })
    expect(resumeAfterRestart(next.session, 0)).toBe(false)
    restoreHeld(next.session)
    expect(next.agents).toHaveLength(0)
  }
})

test('the last message taken back also takes the title that it gave', async () => {
  const { session, agent, settle } = openSession()
  session.send('회의록 정리')
  await session.interrupt(true)
  // No message of the person is left, so the title taken from it is cleared and the default one
  // shows. The next message may then give a new title.
  expect(session.view()).toMatchObject({ title: '새 대화' })
  expect(session.view()).not.toHaveProperty('startedAt')
  agent().end()
  await settle()
  session.send('다른 일')
  expect(session.view().title).toBe('다른 일')
})

test.each<[string, () => Promise<void>]>([
  ['dies', () => Promise.reject(new Error('gone'))],
  ['hangs', () => new Promise(() => {})],
])('what was taken back reaches the person also when the agent %s', async (_, interrupt) => {
  const { session, agent, clock, settle } = openSession()
  session.send('하나')
  agent().interrupt = interrupt
  const taken = session.interrupt(true)
  await settle()
  // With texts to return, the wait for the agent is cut short, so the call resolves even if the
  // agent never reacts.
  await clock.advance(5000)
  expect(await taken).toEqual(['하나'])
})

test('a turn that has shown work is stopped but not taken back', async () => {
  const { session, agent, settle } = openSession()
  session.send('하나')
  takeUp(agent())
  // One visible step is enough to make the turn count as touched. The texts stay, but the stop
  // itself still reaches the agent.
  agent().push({ kind: 'activity', text: '파일 읽기' })
  await settle()
  expect(await session.interrupt(true)).toEqual([])
  expect(agent().interrupts).toBe(1)
})

test('with nothing running, stop gives up the held messages, and who gave the work learns it', async () => {
  const ended: unknown[] = []
  const { session, transcript } = openSession({
    // Nothing may start, so all three messages stay held and the stop has neither a turn nor an
    // agent to act on.
    mayStart: () => false,
    turnEnded: (_, { tag, status }) => ended.push([tag, status]),
  })
  session.send('하나')
  session.send('둘', { tag: 'automation:1', network: 'unattended' })
  session.send('셋', { tag: 'thread:1', network: 'coordinated', sticky: true })
  await session.interrupt()
  expect(session.queue.heldTexts.map(({ text }) => text)).toEqual(['셋'])
  expect(transcript()).toEqual(['user: 하나', 'user: 둘', 'user: 셋 …'])
  // The untagged message has no sender to tell, and the sticky one was not dropped, so one entry
  // remains.
  expect(ended).toEqual([['automation:1', 'interrupted']])
  expect(session.waitsForSlot).toBe(true)
})

test('after its answer the agent is asked to stop what it still does, unless it is removed anyway', async () => {
  const { session, agent, settle } = openSession()
  session.send('하나')
  takeUp(agent())
  // The turn is answered, but no `idle` event follows, so the program still counts as running.
  agent().push({ kind: 'result', ok: true, text: '1', error: null, resetsAt: null, answers: [] })
  await settle()
  // With `removing` set, the agent's own work is left alone.
  await session.interrupt(false, true)
  expect(agent().interrupts).toBe(0)
  await session.interrupt()
  expect(agent().interrupts).toBe(1)

  agent().push({ kind: 'idle' }, { kind: 'running' }) // the agent begins work by itself
  await settle()
  await session.interrupt()
  expect(agent().interrupts).toBe(2)
})

test('a withdrawn message stays in the transcript but is not sent', async () => {
  const { session, agent, settle, transcript } = openSession()
  session.send('하나')
  const id = session.send('둘')
  session.raiseHeld(id, 'pm')
  expect(session.queue.heldTexts).toMatchObject([{ network: 'pm' }])
  expect(session.dropHeld(id)).toBe(true)
  // The first call already took the message out of the queue, so the second finds nothing.
  expect(session.dropHeld(id)).toBe(false)
  takeUp(agent())
  agent().answer('1')
  await settle()
  expect(transcript()).toEqual(['user: 하나', 'user: 둘', 'assistant: 1'])
  expect(agent().sent).toHaveLength(1)
})
