/*
 * Tests `followAnswer` with answers whose order of arrival the test controls. `follow` holds each
 * question as a pending promise and records each state shown, so a test raises events, settles the
 * questions in the order it wants and compares the record. It has to await `settled` after that,
 * because a result is shown only once the promise callbacks have run.
 */
import type { EngineEvent } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { followAnswer, type QueryState } from './follow-answer'

/** Follows an answer that the test resolves or rejects, and records what is shown. */
const follow = () => {
  const questions: { resolve: (answer: string) => void; reject: (error: Error) => void }[] = []
  const shown: QueryState<string>[] = []
  let raise = (_: EngineEvent) => {}
  const onEvent = (listener: typeof raise) => {
    raise = listener
    return () => {}
  }
  const ask = () => new Promise<string>((resolve, reject) => questions.push({ resolve, reject }))
  const changes = ({ type }: EngineEvent) => type === 'project.changed'
  const { stop, reload } = followAnswer({ onEvent }, { ask, changes }, (state) => shown.push(state))
  return {
    questions,
    shown,
    stop,
    reload,
    raise: (type: 'project.changed' | 'github.changed') => raise({ type }),
  }
}
/**
 * A timer fires after the promise callbacks that are already queued, so the state has been shown
 * by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

test('an event that may change the answer asks again, and an answer that comes late is passed over', async () => {
  const { questions, shown, raise, stop } = follow()
  raise('github.changed')
  raise('project.changed')
  // One question from the start and one from `project.changed`; `github.changed` asks nothing.
  expect(questions).toHaveLength(2)
  questions[1]?.resolve('new')
  await settled()
  questions[0]?.resolve('old')
  await settled()
  expect(shown).toEqual([{ answer: 'new' }])

  // The third question is still open when the following stops, so its answer must not be shown.
  raise('project.changed')
  stop()
  questions[2]?.resolve('newer')
  await settled()
  expect(shown).toHaveLength(1)
})

test('a question that fails says why and leaves the answer, until one succeeds', async () => {
  const { questions, shown, raise } = follow()
  questions[0]?.resolve('first')
  await settled()
  raise('project.changed')
  questions[1]?.reject(new Error('no'))
  await settled()
  raise('project.changed')
  questions[2]?.resolve('second')
  await settled()
  // A failure is shown together with the answer before it, and the next success drops `problem`.
  expect(shown).toEqual([{ answer: 'first' }, { answer: 'first', problem: 'no' }, { answer: 'second' }])
})

test('a reload asks again without an event', async () => {
  const { questions, shown, reload } = follow()
  reload()
  questions[1]?.resolve('reloaded')
  await settled()
  expect(shown).toEqual([{ answer: 'reloaded' }])
})
