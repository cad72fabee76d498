import { expect, test } from 'vitest'
import { driveQuery } from './drive'

test.each([
  "name contains 'plan'",
  "name='plan'",
  "mimeType != 'application/pdf'",
  "modifiedTime >= '2026-01-01'",
  "modifiedTime < '2026-01-01'",
  "'abc' in parents",
])('%s is a query', (query) => expect(driveQuery(query)).toBe(`(${query}) and trashed = false`))

test.each([
  [" it's a\\b ", "fullText contains 'it\\'s a\\\\b' and trashed = false"],
  [' ', 'trashed = false'],
])('"%s" are words', (words, query) => expect(driveQuery(words)).toBe(query))
