import { availableParallelism, totalmem } from 'node:os'
import { defineConfig } from 'vitest/config'
import LongestFirst from './scripts/testing/longest-first.mjs'

/** A file with its programs keeps about one core busy, since it often waits for them, and needs 3 GB. */
const PROGRAM_TESTS = {
  isolate: false,
  maxWorkers: Math.max(1, Math.floor(Math.min((availableParallelism() * 2) / 3, totalmem() / 3e9))),
  sequence: { groupOrder: 1 },
}

const SETUP = ['./scripts/testing/patient-waits.ts', './scripts/testing/equal-bytes.ts']

// No project manager wakes at its hours, and no agent waits for the machine's load.
process.env.PELMORIA_TEST_STEADY = '1'
// Nor may a built-in check clean whatever repository lies around a test's project.
process.env.PELMORIA_CHECKS = '0'

export default defineConfig({
  test: {
    reporters: ['default', './scripts/testing/closing-line.ts'],
    sequence: { sequencer: LongestFirst },
    projects: [
      {
        test: {
          name: 'unit',
          include: [
            'packages/*/src/**/*.test.{ts,tsx}',
            'apps/desktop/src/**/*.test.ts',
            'scripts/**/*.test.ts',
          ],
          exclude: ['**/*.real.test.ts'],
          setupFiles: SETUP,
          isolate: false,
          testTimeout: 120_000, // far more than any needs, also on a busy machine
          expect: { poll: { timeout: 15_000 } },
        },
      },
      {
        // The real agent programs.
        test: {
          ...PROGRAM_TESTS,
          name: 'agents',
          include: ['{packages/engine,apps/desktop}/src/**/*.real.test.ts'],
          setupFiles: SETUP,
          testTimeout: 120_000,
          expect: { poll: { timeout: 30_000 } },
        },
      },
      {
        // The built application in a real browser. Each file has its own screen, bus, ports and folders.
        test: {
          ...PROGRAM_TESTS,
          name: 'road',
          include: ['apps/desktop/test/**/*.test.ts'],
          globalSetup: './scripts/testing/road-build.mjs',
          setupFiles: ['./scripts/testing/needs-build.mjs', ...SETUP],
          testTimeout: 300_000,
          hookTimeout: 300_000,
          expect: { poll: { timeout: 60_000 } },
        },
      },
    ],
  },
})
