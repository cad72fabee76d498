import { expect, test, vi } from 'vitest'
import { BACKLOG_MAX, PIECE, pacedWriter } from './paced-writer'

const slowView = () => {
  const waiting: [string, (() => void) | undefined][] = []
  const workThrough = () => {
    let shown = ''
    for (const [data, done] of waiting) {
      expect(data.length).toBeLessThanOrEqual(PIECE)
      shown += data
      done?.()
    }
    return shown
  }
  return { write: pacedWriter((data, done) => waiting.push([data, done])), workThrough }
}

test('output arrives whole and in order, and is done only when the view is', () => {
  const { write, workThrough } = slowView()
  const long = Array.from({ length: 100_000 }, (_, n) => n).join()
  const done = vi.fn()
  write(long, done)
  write('end')
  expect(done).not.toHaveBeenCalled()
  expect(workThrough() === `${long}end`).toBe(true)
  expect(done).toHaveBeenCalledOnce()
})

test('a view that cannot keep up skips old output, never the newest', () => {
  const { write, workThrough } = slowView()
  const done = vi.fn()
  write('a'.repeat(BACKLOG_MAX), done)
  write(`${'b'.repeat(3 * BACKLOG_MAX)}end`)
  const shown = workThrough()
  expect(shown.length).toBeLessThan(1.1 * BACKLOG_MAX)
  expect(shown.slice(-4)).toBe('bend')
  expect(done).toHaveBeenCalledOnce()
})
