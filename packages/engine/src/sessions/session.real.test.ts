/*
 * Plays conversations between the agent program and a model that answers from SCRIPT. The tests
 * take a session from setUp, send messages, and use rest and read to reach a known point before
 * they stop or close it. Three of them then open a second session on the same folder, with the
 * same database or a copy of it, to see what a restart makes of the stored state. They share
 * longPause, which one test sets to zero.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Script } from '@pelmoria/stand-ins/model'
import { expect, onTestFinished, test, vi } from 'vitest'
import { realClaude } from '../../testing/real-claude'
import { openSession } from '../../testing/session-fixture'
import { tempFolder } from '../../testing/temp-db'
import { openDb } from '../core'
import { restoreHeld, resumeAfterRestart } from './turns/after-restart'

// Runs conversations with the real agent program, to test what depends on its timing.

/** A pause in the agent's answer that lasts until the test closes the application. */
const longPause = { pause: 60_000 }

/**
 * The key 이어서 also answers the longer text 이어서 해 줘, which a resume sends. 'talk long' has a pause
 * of its own, so a change to longPause does not shorten it.
 */
const SCRIPT: Script = {
  'remember 7': ['I will.'],
  'talk long': [['And so ', { pause: 60_000 }, 'on.']],
  hurry: ['Hurried.'],
  'say more': ['More.'],
  'look around': [['I look. ', longPause, { tool: 'Bash', input: { command: 'ls' } }], 'Looked.'],
  이어서: ['Going on.'],
}

const setUp = async () => {
  const { startChild, model } = await realClaude(SCRIPT)
  return {
    model,
    open: (setup: Parameters<typeof openSession>[0] = {}) => {
      const opened = openSession({ startChild, ...setup })
      const { session, db } = opened
      onTestFinished(() => session.close())
      const unread = db.prepare('SELECT count(*) FROM held_messages').pluck()
      return {
        ...opened,
        rest: () => vi.waitFor(() => expect(session).toMatchObject({ phase: 'idle', busy: false }), 20_000),
        /** Waits until the program has read all messages. */
        read: () => vi.waitFor(() => expect(unread.get()).toBe(0), 20_000),
      }
    },
  }
}

test('stop works in every moment, and a restart goes on where the agent was', async () => {
  const { open, model } = await setUp()
  const { session, db, cwd, rest, read } = open()
  session.send('remember 7')
  await rest()
  // A stop right after the message often comes before the program has begun.
  for (let i = 0; i < 15; i++) {
    session.send('talk long')
    await session.interrupt()
    await rest()
  }
  session.send('talk long')
  // Once the message has left held_messages, closing cuts off a turn that has begun, and
  // resumeAfterRestart reports true for it.
  await read()
  await session.close()

  const next = open({ db, cwd })
  expect(resumeAfterRestart(next.session, 0)).toBe(true)
  await next.rest()
  expect(next.transcript().slice(-3)).toEqual([
    'user: talk long',
    'user: 이어서 해 줘',
    'assistant: Going on.',
  ])
  expect(JSON.stringify(model.requests.at(-1)?.messages)).toContain('remember 7')
})

test('what is said while the agent works comes back when it is taken back, and is read after a plain stop', async () => {
  const { open } = await setUp()
  const { session, rest, read, transcript } = open()
  session.send('talk long')
  await read()
  session.send('hurry', { now: true })
  session.send('say more', { now: true })
  // Both texts were sent into the running turn, which the pause keeps open, so they are still
  // unread and come back in the order sent.
  expect(await session.interrupt(true)).toEqual(['hurry', 'say more'])
  await rest()
  expect(transcript().filter((line) => line.startsWith('user'))).toEqual(['user: talk long'])

  session.send('talk long')
  await read()
  session.send('hurry', { now: true })
  await session.interrupt()
  await rest()
  expect(transcript().slice(-2)).toEqual(['user: hurry', 'assistant: Hurried.'])
})

test('what the agent has not read when the application ends gets its answer afterwards', async () => {
  const { open } = await setUp()
  const { session, db, cwd, read } = open()
  session.send('look around')
  await read()
  session.send('hurry', { now: true })
  await pause(300) // until the program has received it
  await session.close()
  // SCRIPT holds this same object. If 'look around' were answered again at the old length, the
  // pause would outlast the 20 seconds that rest allows.
  longPause.pause = 0

  const next = open({ db, cwd })
  resumeAfterRestart(next.session, 0)
  restoreHeld(next.session)
  await next.rest()
  expect(next.transcript().slice(-2)).toEqual(['user: hurry', 'assistant: Hurried.'])
})

test('what the program read just before the application was killed is not put to it again', async () => {
  const { open, model } = await setUp()
  const { session, db, cwd, rest } = open()
  session.send('remember 7')
  await rest()
  session.send('say more')
  // The program reads both at once, as one message.
  for (const text of ['hurry', 'hurry up']) session.send(text, { now: true })
  const file = join(tempFolder(), 'killed.db')
  // Nothing is awaited between the sends and this copy, so it holds the state from before any
  // answer to them. The program then works on in the same folder and gets ahead of the copy.
  writeFileSync(file, db.serialize())
  await rest()
  await session.close()

  const next = open({ db: openDb(file), cwd })
  expect(resumeAfterRestart(next.session, 0)).toBe(false)
  restoreHeld(next.session)
  await next.rest()
  expect(next.transcript().filter((line) => line.startsWith('assistant'))).toEqual([
    'assistant: I will.',
    'assistant: Going on.',
  ])
  const heard = JSON.stringify(model.requests.at(-1)?.messages)
  // Splitting gives two parts when the text occurs exactly once. 'hurry' would give three, since
  // 'hurry up' contains it too.
  for (const text of ['say more', 'hurry up']) expect(heard.split(text)).toHaveLength(2)
})
