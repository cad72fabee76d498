/*
 * Checks how typed text becomes a Drive search: Drive syntax is wrapped in parentheses, other text
 * becomes one quoted full-text term, and both leave out the trash.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { driveQuery } from './drive'

test.each([
  "name contains 'plan'",
  "name='plan'",
  "mimeType != 'application/pdf'",
  "modifiedTime >= '2026-01-01T00:00:00Z'",
  "modifiedTime < '2026-01-01T00:00:00+09:00'",
  "'abc' in parents",
])('%s is a query', (query) => expect(driveQuery(query)).toBe(`(${query}) and trashed = false`))

// Seoul is nine hours ahead of UTC, so midnight there on the 29th is 15:00 UTC on the 28th.
test("a time without a zone is one of this PC's clock", () => {
  vi.stubEnv('TZ', 'Asia/Seoul')
  onTestFinished(() => void vi.unstubAllEnvs())
  const query = "modifiedTime >= '2026-12-29' and createdTime<'2026-12-29T18:30:00'"
  expect(driveQuery(query)).toBe(
    "(modifiedTime >= '2026-12-28T15:00:00.000Z' and createdTime<'2026-12-29T09:30:00.000Z') and trashed = false",
  )
})

test.each([
  [" it's a\\b ", "fullText contains 'it\\'s a\\\\b' and trashed = false"],
  [' ', 'trashed = false'],
])('"%s" are words', (words, query) => expect(driveQuery(words)).toBe(query))
