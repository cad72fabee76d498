import { test } from 'vitest'
import { isInstalled, TEST_PROGRAMS } from '../../../scripts/first-run/test-programs.mjs'

const missingHint = (need: string): string =>
  need.startsWith('/') && !TEST_PROGRAMS[need]
    ? `this system has no ${need}`
    : `install ${need} (Debian package ${TEST_PROGRAMS[need] ?? need})`

/**
 * `test` for tests that need commands ("Xvfb") or files ("/bin/sh", "/proc"). If one is missing, the tests are skipped
 * with a message that names it; with CI=true they fail.
 */
export const testWith = (...needs: string[]): ReturnType<typeof test.skipIf> => {
  const missing = needs.filter((need) => !isInstalled(need))
  if (missing.length === 0) return test
  const why = missing.map(missingHint).join('; ')
  if (process.env.CI === 'true') throw new Error(`Tests cannot run: ${why}`)
  console.warn(`Tests are skipped: ${why}`)
  return test.skip
}
