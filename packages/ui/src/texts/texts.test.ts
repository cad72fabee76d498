/*
 * Loads the text modules beside it and fails when a top-level key occurs twice among their
 * exported objects; nested keys are not compared.
 */
import { expect, test } from 'vitest'

test('no two areas use the same key, since the later text would win everywhere', () => {
  const files = import.meta.glob<Record<string, object>>(['./*.ts', '!./index.ts', '!./*.test.ts'], {
    eager: true,
  })
  const keys = Object.values(files).flatMap(Object.values).flatMap(Object.keys)
  // `indexOf` finds a key's first place, so only repeats pass the filter, and a failure lists them
  // by name.
  expect(keys.filter((key, index) => keys.indexOf(key) !== index)).toEqual([])
})
