// `toEqual` looks at bytes one by one, which takes seconds for a picture.
import { expect } from 'vitest'

const known = globalThis as { pelmoriaEqualBytes?: true }

// Testers stay for all files of a worker.
if (!known.pelmoriaEqualBytes) {
  known.pelmoriaEqualBytes = true
  expect.addEqualityTesters([
    (one: unknown, other: unknown) =>
      one instanceof Uint8Array && other instanceof Uint8Array && one.constructor === other.constructor
        ? Buffer.compare(one, other) === 0
        : undefined,
  ])
}
