// `vi.waitFor` and `vi.waitUntil` give up after one second, too soon for a child process on a busy machine, and have no
// setting for it.
import { afterAll, vi } from 'vitest'

/** Only a test that fails waits so long, so a limit of its own may be longer but not shorter. */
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
