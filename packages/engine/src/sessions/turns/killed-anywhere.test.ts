/*
 * Plays whole conversations while copying the database at many moments, then treats each copy as
 * what a killed program left behind. A new session opens the copy, resumes or sends what is still
 * open, and is answered until it is no longer busy. What was read before the kill and what was
 * sent after it must together match the person's messages in the transcript. `watchedSession`
 * collects the copies, and each scene only scripts the conversation.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writeLogin } from '../../../testing/logins'
import { openSession, takeUp } from '../../../testing/session-fixture'
import { tempDb, tempFolder } from '../../../testing/temp-db'
import { watchedDb } from '../../../testing/watched-db'
import type { AgentResult } from '../../agents'
import { DeferredWrites, openDb } from '../../core'
import type { TurnRecord } from '../state/turn-record'
import { sessionTables } from '../tables'
import { restoreHeld, resumeAfterRestart } from './after-restart'

const HOUR_MS = 60 * 60_000
const RESUME = '이어서 해 줘'
const LATER = '뒤의 답'
const LIMIT: Partial<AgentResult> = { ok: false, error: 'rate_limit' }

/** The database at one moment, and what the agents had read by then. */
interface Moment {
  image: Buffer
  read: string[]
  turn: Pick<TurnRecord, 'steered' | 'interrupted'> | null
}

/**
 * The picture is made from the text, so a picture that reaches the agent with the wrong message is
 * noticed.
 */
const pictureOf = (text: string) => ({
  mediaType: 'image/png',
  data: Buffer.from(text).toString('base64'),
})

const watchedSession = async (logins: string[]) => {
  const db = tempDb()
  const read: string[] = []
  const moments: Moment[] = []
  // The tables are needed to open the session, so the callback can run before there is a turn to
  // ask for. The real getter is set afterwards.
  let turnNow = (): Moment['turn'] => null
  const tables = sessionTables(
    new DeferredWrites(
      watchedDb(db, () => {
        // The list and the turn are copied because both go on changing after this moment.
        moments.push({
          image: db.serialize(),
          read: [...read],
          turn: turnNow() && ({ ...turnNow() } as Moment['turn']),
        })
      }),
    ),
  )
  const opened = openSession({ tables, db })
  const { session, agent, settle } = opened
  turnNow = () => session.turn
  for (const name of logins) await session.deps.accounts.add(writeLogin(name))
  return {
    ...opened,
    moments,
    send: (text: string, now = false) => session.send(text, { now, images: [pictureOf(text)] }),
    /** The agent reads the message. */
    reads: async (text: string) => {
      agent().push({ kind: 'running' })
      await settle()
      // Noted before the event is pushed, so that every copy made while the event is handled
      // already counts the message as read.
      read.push(text)
      // A note may precede the text, hence the comparison of the end. The last match is the
      // current one if a message was sent repeatedly.
      const sent = agent().sent.findLast((one) => one.text.endsWith(text))
      agent().push({ kind: 'picked-up', id: sent?.id ?? '' }, { kind: 'init', providerSessionId: 'record' })
      await settle()
    },
    /** The agent answers the messages. */
    answers: async (texts: string[], answer: string, result: Partial<AgentResult> = {}) => {
      const answers = texts.map((text) => agent().sent.findLast((one) => one.text.endsWith(text))?.id ?? '')
      agent().answer(answer, { answers, ...result })
      await settle()
    },
  }
}

type Scene = Awaited<ReturnType<typeof watchedSession>>

test.each<{ name: string; logins: string[]; said: string[]; play: (scene: Scene) => Promise<unknown> }>([
  {
    name: 'in ordinary turns',
    logins: ['ann', 'ben'],
    said: ['1과 3', '2'],
    // The third message joins the running turn and is therefore read ahead of the second, which
    // waits in the queue. The limit strikes in between, while another login is there.
    async play({ session, send, reads, answers }) {
      send('하나')
      send('둘')
      await reads('하나')
      send('셋', true)
      await answers(['하나'], '', LIMIT)
      await reads('셋')
      await answers(['하나', '셋'], '1과 3')
      send('넷')
      await reads('둘')
      await answers(['둘'], '2')
      await reads('넷')
      await session.interrupt()
      await answers(['넷'], '', { ok: false })
    },
  },
  {
    name: 'during a limit',
    logins: ['ann'],
    said: ['1', '2'],
    // After the wait `takeUp` is used instead of `reads`, since the first message is already in
    // `read` and would be counted twice.
    async play({ clock, agent, send, reads, answers }) {
      send('하나')
      await reads('하나')
      await answers(['하나'], '', { ...LIMIT, resetsAt: clock.now() + HOUR_MS })
      send('둘', true)
      await clock.advance(HOUR_MS)
      takeUp(agent())
      await answers(['하나'], '1')
      await reads('둘')
      await answers(['둘'], '2')
    },
  },
  {
    name: 'after a stop',
    logins: [],
    said: ['2와 3'],
    async play({ session, agent, settle, send, reads, answers }) {
      send('하나')
      await reads('하나')
      send('둘', true)
      send('셋', true)
      await session.interrupt()
      const stopped = { kind: 'result', ok: false, text: '', error: null, resetsAt: null } as const
      agent().push({ ...stopped, answers: [agent().sent[0]?.id ?? ''] })
      await settle()
      await reads('둘')
      await reads('셋')
      await answers(['둘', '셋'], '2와 3')
    },
  },
])(
  'killed at any point $name, every message reaches an agent once, and no answer is invented',
  {
    timeout: 30_000,
  },
  async ({ logins, said, play }) => {
    const scene = await watchedSession(logins)
    await play(scene)
    expect(scene.session).toMatchObject({ phase: 'idle', turn: null, held: 0 })
    // Guards against a watcher that records too little, with which the loop below would prove
    // nothing.
    expect(scene.moments.length).toBeGreaterThan(15)

    for (const { image, read, turn } of scene.moments) {
      const file = join(tempFolder(), 'engine.db')
      writeFileSync(file, image)
      const db = openDb(file)
      const latest = db.prepare('SELECT role FROM messages ORDER BY ts DESC, rowid DESC').pluck().get()
      const { cwd, clock } = scene
      const next = openSession({ db, cwd, clock, attachments: scene.session.deps.attachments })
      const { session, agent, agents, settle } = next
      const resumed = resumeAfterRestart(session, 0)
      restoreHeld(session)
      // Nothing is left to resume without a turn, after a stop, or when the answer is already the
      // latest message. A steered turn is excepted, since an answer may be stored while a message
      // added later is still open.
      const over = !turn || turn.interrupted || (latest === 'assistant' && !turn.steered)
      if (over || read.length === 0) expect(resumed).toBe(false)

      while (session.busy) {
        // A restored limit lasts at most an hour in these scenes, so one step of the clock gets
        // past it.
        if (session.limitWait) await clock.advance(HOUR_MS)
        takeUp(agent())
        agent().answer(LATER)
        await settle()
      }
      const history = session.history()
      const written = history.flatMap(({ role, text }) => (role === 'user' && text !== RESUME ? text : []))
      const sent = agents.flatMap((one) => one.sent).filter(({ text }) => !text.endsWith(RESUME))
      // Sorted lists show both errors: a lost message is absent on the left, a repeated one stands
      // there twice. If the kill came after '하나' was read and with '둘' waiting, `read` gives the
      // first and `sent` the second.
      expect([...read, ...sent.map(({ text }) => text)].sort()).toEqual(written.sort())
      expect(sent.map(({ images }) => images)).toEqual(sent.map(({ text }) => [pictureOf(text)]))
      // Whatever is left goes out in the order of writing.
      const order = ['하나', '둘', '셋', '넷'].filter((text) => sent.some((one) => one.text === text))
      expect(sent.map(({ text }) => text)).toEqual(order)
      const answered = history.flatMap(({ role, text }) => (role === 'assistant' ? text : []))
      // Each answer must be one that the scene gave before the kill or the one given afterwards.
      expect(answered.filter((text) => text !== LATER && !said.includes(text))).toEqual([])
      db.close()
    }
  },
)
