/*
 * Checks what a conversation does after the application was stopped in the middle of something.
 * Each test builds a state with one session, then opens a second session on the same database, or
 * on a saved image of it, and lets it recover through `restart`. The assertions look at what the
 * new agent is sent, what the history shows, and on whose behalf the resumed turn runs.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { openDb } from '../core'
import { writeLogin } from '../testing/logins'
import { tempDb, tempFolder } from '../testing/temp-db'
import { watchedDb } from '../testing/watched-db'
import { openSession, takeUp } from './session-fixture'
import { sessionTables } from './tables'

const HOUR_MS = 60 * 60_000

/** What the manager does for a conversation at the start of the application. */
const restart = (setup: Parameters<typeof openSession>[0]) => {
  const next = openSession(setup)
  // Work older than this cutoff is not taken up again: the table at the end expects work from 13
  // hours ago to stay stopped and work from 3 hours ago to resume.
  const resumed = next.session.resumeAfterRestart(next.clock.now() - 12 * HOUR_MS)
  next.session.restoreHeld()
  return { ...next, resumed }
}

/**
 * The picture's bytes are the message's own text, so a picture that ends up with the wrong message
 * fails the comparison.
 */
const pictureOf = (text: string) => ({
  mediaType: 'image/png',
  data: Buffer.from(text).toString('base64'),
})

test('killed at any point, every message reaches an agent once with its picture, and no answer is invented', {
  timeout: 20_000,
}, async () => {
  const db = tempDb()
  const cwd = tempFolder()
  const read: string[] = []
  const moments: { image: Buffer; read: string[]; busy: boolean }[] = []
  // The watcher's callback can run while `openSession` is still at work, before there is a session
  // to ask, so this answers false until it is replaced below.
  let busy = () => false
  const { session, agent, settle } = openSession({
    cwd,
    tables: sessionTables(
      watchedDb(db, () => moments.push({ image: db.serialize(), read: [...read], busy: busy() })),
    ),
  })
  busy = () => session.busy
  const send = (text: string, now = false) => session.send(text, { now, images: [pictureOf(text)] })
  const taken = async (text: string) => {
    agent().push({ kind: 'running' })
    await settle()
    // Noted before the agent takes the message up, so that an image saved during the take-up
    // already counts it as read.
    read.push(text)
    takeUp(agent())
    await settle()
  }

  for (const name of ['ann', 'ben']) await session.deps.accounts.add(writeLogin(name))
  send('하나')
  send('둘')
  await taken('하나')
  // Sent with `now`, this message overtakes '둘', which stays unread until the turn after.
  send('셋', true)
  agent().answer('', { ok: false, error: 'rate_limit', answers: [agent().sent[0]?.id ?? ''] })
  await settle()
  await taken('셋')
  agent().answer('1과 3')
  await settle()
  send('넷')
  await taken('둘')
  agent().answer('2')
  await settle()
  await taken('넷')
  await session.interrupt()
  agent().answer('', { ok: false })
  await settle()
  // Without enough saved moments the loop below would prove little, and with none it would pass
  // unnoticed.
  expect(moments.length).toBeGreaterThan(30)

  for (const { image, read, busy } of moments) {
    const file = join(tempFolder(), 'engine.db')
    writeFileSync(file, image)
    const copy = openDb(file)
    // The image holds just the database, so the copy borrows the first session's attachments to
    // find the pictures.
    const next = restart({ db: copy, cwd, attachments: session.deps.attachments })
    const said = (role: string) =>
      next.session.history().flatMap((one) => (one.role === role ? one.text : []))
    // The request to carry on is written by the restart, not by the person, so it does not count
    // as a message that must arrive.
    const written = said('user').filter((text) => text !== '이어서 해 줘')
    // Once '2' is in the history and '넷' is still unread, no question is open, even if the session
    // was still busy when the image was saved.
    const answered = said('assistant').includes('2') && !read.includes('넷')
    // This checks one direction only: with nothing cut off, nothing may resume. The other moments
    // are judged by the messages below.
    if (!busy || read.length === 0 || answered) expect(next.resumed).toBe(false)

    // Answers one turn after another until nothing is held back, so that `sent` below is complete.
    while (next.session.busy) {
      takeUp(next.agent())
      next.agent().answer('뒤의 답')
      await next.settle()
    }
    const sent = next.agents.flatMap((one) => one.sent)
    // Compares the ending because a note about the restart may stand before the request.
    const unread = sent.filter(({ text }) => !text.endsWith('이어서 해 줘'))
    expect(unread.map(({ images }) => images)).toEqual(unread.map(({ text }) => [pictureOf(text)]))
    const own = unread.map(({ text }) => text)
    // Nothing may be lost or repeated. If the stop came just after '넷' was sent, `read` holds '하나'
    // and '셋', so the new agents must get '둘' and '넷'. Sorting is needed because '셋' was read out
    // of turn.
    expect([...read, ...own].sort()).toEqual(written.sort())
    // The messages still unread arrive in the order in which they were written.
    expect(own).toEqual(['하나', '둘', '셋', '넷'].filter((text) => own.includes(text)))
    expect(said('assistant').filter((text) => !['1과 3', '2', '뒤의 답'].includes(text))).toEqual([])
    copy.close()
  }
})

test('a cut turn is carried on by the agent that has its record, which is told what was lost', async () => {
  const { session, agent, settle, db, cwd, clock } = openSession()
  session.send('고쳐 줘')
  takeUp(agent(), 'kept')
  await settle()

  // The take-up above gave the agent session the name 'kept', and the restarted child must be told
  // to resume that one.
  const next = restart({ db, cwd, clock })
  expect(next.resumed).toBe(true)
  expect(next.started).toMatchObject([{ resume: 'kept' }])
  // The note in brackets goes to the agent alone; the transcript below shows the request without
  // it.
  expect(next.agent().sent.map(({ text }) => text)).toEqual([
    expect.stringMatching(/^\[pelmoria 메모: 앱이 다시 시작되면서 .*\]\n\n이어서 해 줘$/),
  ])
  expect(next.transcript()).toEqual(['user: 고쳐 줘', 'user: 이어서 해 줘'])
  // The cut turn is closed as interrupted and the carrying on gets a turn of its own, so the old
  // row is not reopened.
  expect(db.prepare('SELECT status FROM turns ORDER BY rowid').pluck().all()).toEqual([
    'interrupted',
    'running',
  ])
})

test('an agent without a record of the cut turn gets the question again', async () => {
  const { session, agent, settle, db, cwd } = openSession()
  session.receive('빌드가 깨졌어요', '동료')
  // These events are pushed by hand and name no agent session, unlike 'kept' in the test before,
  // so there is nothing to resume.
  agent().push({ kind: 'running' }, { kind: 'picked-up', id: agent().sent[0]?.id ?? '' })
  await settle()
  // Cut twice: the message that asked to carry on is not the question.
  restart({ db, cwd })
  const { session: resumed, agent: latest } = restart({ db, cwd })
  // The new agent knows nothing of the conversation, so the question comes to it inside a summary.
  expect(latest().sent[0]?.text).toMatch(
    /\]\n\n이전 대화 요약:\n사용자: 빌드가 깨졌어요\nAI: \n\n이어서 해 줘$/,
  )
  // The question came from a colleague, and that must still be known after two restarts.
  expect(resumed.origin).toBe(true)
})

test('carrying on that waits for a free slot survives another restart, with whom it acts for', () => {
  const { session, db, cwd } = openSession()
  session.receive('고쳐 줘', '동료')
  // With `mayStart` refusing, the resumed work has to wait. The next restart sets no such limit,
  // so its turn begins and must still count as the colleague's.
  const waiting = restart({ db, cwd, mayStart: () => false })
  expect(waiting.session.waiting).toBe(true)
  expect(restart({ db, cwd }).session.turn).toMatchObject({ network: true })
})

describe('what launched the cut background work', () => {
  // Ages are counted back from here, whereas `restart` reads the session's own clock, so the two
  // must lie close together for the hours to mean anything.
  const NOW = 1_700_000_000_000
  const work = (
    rows: { at: number; tag?: string; table?: string }[],
    turns: [at: number, origin: string][],
  ) => {
    const { db, cwd, session } = openSession()
    // `at` is an age in hours, so a larger number is an earlier turn.
    for (const [i, [at, origin]] of turns.entries()) {
      db.prepare(
        `INSERT INTO turns (id, session_key, status, started_at, origin) VALUES (?, ?, 'done', ?, ?)`,
      ).run(`turn-${i}`, session.key, NOW - at * HOUR_MS, origin)
    }
    const { background } = session.deps.tables
    for (const [i, { at, tag = null }] of rows.entries()) {
      const started = { id: `work-${i}`, childId: 'gone', tag, at: NOW - at * HOUR_MS }
      background.addWorkflow(session.key, { ...started, runId: null, name: '', description: '' })
    }
    return restart({ db, cwd })
  }

  // The work takes its origin from the last turn begun before it. In the team case it started 3
  // hours ago, so the 'network' turn of 4 hours ago decides and the 'owner' turn of 2 hours ago
  // does not. A tag survives only if the cut work agrees on it: two rows of 'thread:1' keep it,
  // 'thread:1' with 'thread:2' gives null.
  test.each([
    { name: 'long ago', rows: [{ at: 13 }], turns: [], resumed: false, origin: false, tag: null },
    { name: 'recently', rows: [{ at: 3 }], turns: [], resumed: true, origin: false, tag: null },
    {
      name: 'by the team, before a turn of the person',
      rows: [{ at: 3 }],
      turns: [
        [5, 'own'],
        [4, 'network'],
        [2, 'owner'],
      ],
      resumed: true,
      origin: true,
      tag: null,
    },
    {
      name: 'for one task',
      rows: [
        { at: 3, tag: 'thread:1' },
        { at: 2, tag: 'thread:1' },
      ],
      turns: [],
      resumed: true,
      origin: false,
      tag: 'thread:1',
    },
    {
      name: 'for two tasks',
      rows: [
        { at: 3, tag: 'thread:1' },
        { at: 2, tag: 'thread:2' },
      ],
      turns: [],
      resumed: true,
      origin: false,
      tag: null,
    },
  ] as const)('$name', ({ rows, turns, resumed, origin, tag }) => {
    const next = work(
      [...rows],
      turns.map(([at, origin]) => [at, origin]),
    )
    expect(next.resumed).toBe(resumed)
    expect(next.session.turn).toEqual(resumed ? expect.objectContaining({ network: origin, tag }) : null)
  })
})
