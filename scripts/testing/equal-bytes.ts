// Compares byte arrays quickly. `toEqual` checks each byte separately, which takes seconds for a picture.
import { expect } from 'vitest'

const known = globalThis as { pelmoriaEqualBytes?: true }

// Custom testers stay registered for all test files of a worker.
if (!known.pelmoriaEqualBytes) {
  known.pelmoriaEqualBytes = true
  expect.addEqualityTesters([
    (one: unknown, other: unknown) =>
      one instanceof Uint8Array && other instanceof Uint8Array && one.constructor === other.constructor
        ? Buffer.compare(one, other) === 0
        : undefined,
  ])
}
