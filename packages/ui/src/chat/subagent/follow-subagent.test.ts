/*
 * Tests `followSubagent` with a fake client and fake timers. `follow` takes the engine's answers
 * in order: an object is returned, and a string becomes the message of a thrown error. Each call
 * of `show` is recorded as a pair of status and error, so the tests can compare the whole sequence
 * after time has passed and change events have arrived.
 */
import type { EngineClient, EngineEvent, MethodResult, SessionView } from '@pelmoria/contract'
import { expect, onTestFinished, test, vi } from 'vitest'
import { followSubagent } from './follow-subagent'

type Transcript = MethodResult<'session.subagent'>

/**
 * Ids are positions, so the same text at the same place gives an equal message, but a new object
 * each time.
 */
const transcript = (status: Transcript['subagent']['status'], ...texts: string[]): Transcript => ({
  subagent: { id: 's1', title: '찾기', agentType: null, status, startedAt: 1 },
  messages: texts.map((text, n) => ({ id: `${n}`, role: 'assistant', text, ts: 1 })),
})

/** Follows a sub-agent of an engine that returns these answers in turn, and records what is shown. */
const follow = async (...answers: (Transcript | string)[]) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  let listener: (event: EngineEvent) => void = () => {}
  const client = {
    call: async () => {
      // Once the answers run out, the call throws, so one reading too many shows up as an extra
      // record.
      const answer = answers.shift()
      if (typeof answer === 'object') return answer
      throw new Error(answer)
    },
    onEvent: (added: typeof listener) => {
      listener = added
      return () => {
        listener = () => {}
      }
    },
  } as unknown as EngineClient
  const shown: (string | undefined)[][] = []
  const messages: unknown[] = []
  const stop = followSubagent(client, { key: 'k', id: 's1' }, ({ transcript, error }) => {
    shown.push([transcript?.subagent.status, error])
    messages.push(transcript?.messages[0])
  })
  onTestFinished(stop)
  // The async variant also lets promises settle, so 0 ms is enough for an answer to reach `show`.
  const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
  await pass(0)
  const changed = async (key: string) => {
    listener({ type: 'session.changed', session: { key } as SessionView })
    await pass(0)
  }
  return { shown, messages, pass, changed, stop }
}

test('a sub-agent at work is read again until it has ended, and then with its conversation', async () => {
  const { shown, messages, pass, changed, stop } = await follow(
    transcript('running', '하나'),
    transcript('running', '하나', '둘'),
    transcript('done', '하나', '둘'),
    transcript('done', '셋'),
  )
  // A minute has room for 20 polls of 3000 ms, but only two happen, because `done` sets no new
  // timer.
  await pass(60_000)
  expect(shown.map(([status]) => status)).toEqual(['running', 'running', 'done'])
  // `toBe` compares identity: the unchanged message must stay the same object.
  expect(messages[1]).toBe(messages[0])
  await changed('another')
  await changed('k')
  expect(shown).toHaveLength(4)
  stop()
  await changed('k')
  expect(shown).toHaveLength(4)
})

test('a failed reading after a change does not end the polling, and its error stays until the next change', async () => {
  const { shown, pass, changed } = await follow(
    transcript('running'),
    'lost',
    transcript('done'),
    transcript('done'),
  )
  await changed('k')
  await pass(60_000)
  await changed('k')
  expect(shown).toEqual([
    ['running', undefined],
    ['running', 'lost'],
    ['done', 'lost'],
    ['done', undefined],
  ])
})

test('what was read stays while readings fail, and one that no longer answers counts as stopped', async () => {
  const { shown, pass, changed } = await follow(
    transcript('running'),
    'gone',
    'still gone',
    transcript('running'),
    transcript('done'),
  )
  await pass(60_000)
  await changed('k')
  // This reading finds the sub-agent running, which starts the polling again.
  await changed('k')
  await pass(60_000)
  expect(shown).toEqual([
    ['running', undefined],
    ['stopped', 'gone'],
    ['stopped', 'still gone'],
    ['running', undefined],
    ['done', undefined],
  ])
})
