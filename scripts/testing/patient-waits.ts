// `vi.waitFor` gives up after one second, too soon for a child process on a busy machine, and has no setting for it.
import { afterAll, vi } from 'vitest'

const PATIENCE_MS = 15_000

const { waitFor } = vi
vi.waitFor = (condition, options) =>
  waitFor(condition, typeof options === 'number' ? options : { timeout: PATIENCE_MS, ...options })
afterAll(() => {
  vi.waitFor = waitFor
})
