/*
 * Runs the wrapper on hand-made tabs, to check when it reads again and how long it waits before
 * the first read.
 */
import { EventEmitter } from 'node:events'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { AiTab } from './ai-tab'
import { onceLoaded } from './once-loaded'

test.for([
  { event: 'committed', answer: 'second' },
  { event: 'started', answer: 'first' },
])('a reading during which a load is $event gives the $answer answer', async ({ event, answer }) => {
  const events = new EventEmitter()
  const on = (name: string, run: () => void) => {
    events.on(name, run)
    return () => events.off(name, run)
  }
  const answers = ['first', 'second']
  const read = onceLoaded(async () => {
    // Fires in the middle of the read. Only a committed load makes the wrapper drop `first`.
    events.emit(event)
    return answers.shift()
  })
  expect(await read({ page: { loading: () => false, on } } as unknown as AiTab)).toBe(answer)
})

test('a window that a click has opened is read once its first page has come', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  let seconds = 0
  // Each call takes one faked second. The first wait ends at 8, when the url appears, and the
  // second ends at 10, within its 3 seconds.
  const loading = () => {
    vi.advanceTimersByTime(1000)
    return ++seconds < 10
  }
  const page = { loading, url: () => (seconds < 8 ? '' : 'https://a.example/'), on: () => () => {} }
  const read = onceLoaded(async () => seconds)
  expect(await read({ page } as unknown as AiTab)).toBe(10)
})
