/*
 * Copies values to an in-memory clipboard under fake timers, and checks what is left after the
 * delay, a quit, a foreign copy or a failed read, and whether `recent` agrees. The clipboard is
 * one variable, so a test can change it without the copier knowing.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clipboardCopy } from './clipboard-copy'

let held: string
const clipboard = {
  async write(text: string) {
    held = text
  },
  read: async () => held,
  clear: (): Promise<void> => clipboard.write(''),
}
/**
 * The async variant also lets the promises behind a timer settle, here the read and the clear that
 * follows it.
 */
const advanceSeconds = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)

beforeEach(() => {
  held = 'before'
  vi.useFakeTimers()
})
afterEach(() => void vi.useRealTimers())

test('the latest value goes 30 seconds after it was copied', async () => {
  const { copy, recent } = clipboardCopy({ clipboard })
  await copy('first')
  await advanceSeconds(5)
  await copy('second')
  // This is second 34. The timer of "first" fired at 30, found another hash and left "second"
  // alone, whose own timer is due at 35.
  await advanceSeconds(29)
  expect([held, recent()]).toEqual(['second', true])
  await advanceSeconds(1)
  expect([held, recent()]).toEqual(['', false])
})

test('a quit takes the value off at once', async () => {
  const { copy, clear, recent } = clipboardCopy({ clipboard })
  // Nothing has been copied yet, so what was on the clipboard before must survive.
  await clear()
  expect(held).toBe('before')
  await copy('secret')
  await clear()
  expect([held, recent()]).toEqual(['', false])
})

test('a value counts as copied while it is being written', async () => {
  // The hash is set only after the write resolves, so during the write `recent` depends on the
  // count of running writes.
  const write = vi.fn(async () => expect(recent()).toBe(true))
  const { copy, recent } = clipboardCopy({ clipboard: { ...clipboard, write } })
  await copy('secret')
  expect(write).toHaveBeenCalled()
})

test('what the person copied meanwhile stays', async () => {
  const { copy, recent } = clipboardCopy({ clipboard })
  await copy('secret')
  held = 'a shopping list'
  await advanceSeconds(30)
  expect([held, recent()]).toEqual(['a shopping list', false])
})

test('a clipboard that cannot be read is cleared', async () => {
  await clipboardCopy({ clipboard: { ...clipboard, read: () => Promise.reject(new Error('denied')) } }).copy(
    'secret',
  )
  await advanceSeconds(30)
  expect(held).toBe('')
})

test('a refused fingerprint copies nothing', async () => {
  const touchId = { canPrompt: () => true, prompt: () => Promise.reject(new Error('cancelled')) }
  const { copy, recent } = clipboardCopy({ clipboard, touchId })
  expect([await copy('secret'), held, recent()]).toEqual([false, 'before', false])
})
