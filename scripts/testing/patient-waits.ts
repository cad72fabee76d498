// Raises the time limit of `vi.waitFor` and `vi.waitUntil`. The default of one second is too short for a child process
// on a busy machine, and there is no setting for it.
import { afterAll, vi } from 'vitest'

/** Only failing tests wait this long. A test can set a longer limit, but not a shorter one. */
const PATIENCE_MS = 50_000

const { waitFor, waitUntil } = vi

const patient = (options: Parameters<typeof waitFor>[1] = {}) => {
  const { timeout = 0, ...rest } = typeof options === 'number' ? { timeout: options } : options
  return { ...rest, timeout: Math.max(timeout, PATIENCE_MS) }
}

vi.waitFor = (condition, options) => waitFor(condition, patient(options))
vi.waitUntil = (condition, options) => waitUntil(condition, patient(options))
afterAll(() => {
  vi.waitFor = waitFor
  vi.waitUntil = waitUntil
})
