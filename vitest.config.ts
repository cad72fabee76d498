import { availableParallelism, totalmem } from 'node:os'
import { defineConfig } from 'vitest/config'

/** A road file with its browser keeps three or four cores busy and needs 3 GB. More only starve each other. */
const ROAD_WORKERS = Math.max(1, Math.floor(Math.min(availableParallelism() / 4, totalmem() / 3e9)))

const PATIENT_WAITS = './scripts/testing/patient-waits.ts'

// No project manager wakes at its hours, and no agent waits for the machine's load.
process.env.PELMORIA_TEST_STEADY = '1'
// Nor may a built-in check clean whatever repository lies around a test's project.
process.env.PELMORIA_CHECKS = '0'

export default defineConfig({
  test: {
    reporters: ['default', './scripts/testing/closing-line.ts'],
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
          setupFiles: PATIENT_WAITS,
          isolate: false,
          testTimeout: 30_000, // far more than any needs, also on a busy machine
          expect: { poll: { timeout: 15_000 } },
        },
      },
      {
        // The real agent programs: two files at a time, since a file starts several at once.
        test: {
          name: 'agents',
          include: ['{packages/engine,apps/desktop}/src/**/*.real.test.ts'],
          setupFiles: PATIENT_WAITS,
          isolate: false,
          maxWorkers: 2,
          sequence: { groupOrder: 1 },
          testTimeout: 60_000,
        },
      },
      {
        // The built application in a real browser. Each file has its own screen, bus, ports and folders.
        test: {
          name: 'road',
          include: ['apps/desktop/test/**/*.test.ts'],
          globalSetup: './scripts/testing/road-build.mjs',
          setupFiles: ['./scripts/testing/needs-build.mjs', PATIENT_WAITS],
          isolate: false,
          maxWorkers: ROAD_WORKERS,
          sequence: { groupOrder: 2 },
          testTimeout: 120_000,
          hookTimeout: 120_000,
          expect: { poll: { timeout: 10_000 } },
        },
      },
    ],
  },
})
