import { expect, test } from 'vitest'
import { FakeClock } from '../../../testing/fake-clock'
import { tempDb } from '../../../testing/temp-db'
import { BriefJobs } from './brief-jobs'
import type { BriefInput } from './brief-prompt'
import { briefStore } from './brief-store'
import type { BriefAnswer } from './write-brief'

/** Creates conversations with these titles. The test answers the requests for their briefs, by title. */
const setUp = (...titles: string[]) => {
  const clock = new FakeClock()
  const db = tempDb()
  const briefs = briefStore(db)
  const say = db.prepare('INSERT INTO messages (id, session_key, role, text, ts) VALUES (?, ?, ?, ?, ?)')
  const conversations = new Map(
    titles.map((title) => [
      title,
      { title, projectId: 'shop', accountId: null, busy: false, updatedAt: 0, todos: [] },
    ]),
  )
  const writing = new Map<string, (answer: BriefAnswer) => void>()
  const inputs: BriefInput[] = []
  const log: string[] = []
  const changed: string[] = []
  const jobs = new BriefJobs({
    briefs,
    clock,
    session: (key) => conversations.get(key),
    projectName: (id) => `${id}!`,
    write: (input) => {
      inputs.push(input)
      return new Promise((resolve) => writing.set(input.title, resolve))
    },
    changed: (key) => changed.push(key),
    log: (kind, key) => log.push(`${kind} ${key}`),
  })
  const speak = (key: string, role = 'user') => {
    const conversation = conversations.get(key)
    if (!conversation) throw new Error(`no conversation ${key}`)
    conversation.updatedAt = clock.now()
    say.run(`${key}-${inputs.length}-${role}-${clock.now()}`, key, role, `${role} says`, clock.now())
  }
  for (const title of titles) speak(title)
  return {
    ...{ clock, briefs, conversations, inputs, log, changed, jobs, speak },
    /** Titles of the briefs that are being written. */
    writing: () => [...writing.keys()],
    answer: async (title: string, answer?: BriefAnswer) => {
      writing.get(title)?.(answer ?? { ok: true, done: `${title} done`, next: 'more', needsMe: true })
      writing.delete(title)
      await clock.advance(0)
    },
  }
}

test('a burst of turns gives one brief, once, and only after the last of them', async () => {
  const { clock, jobs, inputs, answer, briefs, changed, log } = setUp('a')
  for (let turn = 0; turn < 3; turn++) {
    jobs.turnEnded('a')
    await clock.advance(3999)
  }
  expect(inputs).toHaveLength(0)
  await clock.advance(1)
  expect(inputs).toEqual([
    { project: 'shop!', title: 'a', messages: [{ role: 'user', text: 'user says' }], todos: [] },
  ])
  await answer('a')
  expect(briefs.briefOf('a')).toEqual({ done: 'a done', next: 'more', needsMe: true, at: clock.now() })
  expect([changed, log]).toEqual([['a'], ['brief.written a']])

  jobs.request('a')
  await clock.advance(0)
  expect(inputs).toHaveLength(1) // no new messages, so no second brief
})

test('two are written at a time, and the one that somebody asks for goes first', async () => {
  const { clock, jobs, writing, answer } = setUp('a', 'b', 'c', 'd', 'e')
  for (const key of ['a', 'b', 'c', 'd', 'e']) jobs.turnEnded(key)
  await clock.advance(4000)
  jobs.request('e')
  jobs.request('a') // already being written
  expect(writing()).toEqual(['a', 'b'])
  await answer('b')
  expect(writing()).toEqual(['a', 'e'])
  await answer('a', { ok: false, error: 'no json' })
  expect(writing()).toEqual(['e', 'a'])
})

test('a brief that the conversation has overtaken is not kept, but written anew', async () => {
  const { clock, jobs, speak, writing, answer, briefs, log } = setUp('a')
  jobs.request('a')
  await clock.advance(1)
  speak('a')
  await answer('a')
  expect([briefs.briefOf('a'), log]).toEqual([null, ['brief.stale a']])
  await clock.advance(4000)
  expect(writing()).toEqual(['a'])
})

test('none is begun for a busy conversation, without words of the person, or after the end', async () => {
  const { clock, jobs, speak, conversations, inputs, answer, briefs, log } = setUp('a', 'busy', 'quiet')
  Object.assign(conversations.get('busy') ?? {}, { busy: true })
  for (let count = 0; count < 8; count++) {
    await clock.advance(1)
    speak('quiet', 'assistant')
  }
  for (const key of ['busy', 'quiet', 'unknown', 'a']) jobs.request(key)
  await clock.advance(0)
  expect(inputs.map(({ title }) => title)).toEqual(['a'])

  jobs.turnEnded('quiet')
  jobs.stop()
  expect(clock.waiting).toBe(0)
  await answer('a')
  jobs.request('a')
  expect([briefs.briefOf('a'), log, inputs.length]).toEqual([null, [], 1])
})
