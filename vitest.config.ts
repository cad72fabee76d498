import { defineConfig } from 'vitest/config'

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
          isolate: false,
          testTimeout: 20_000, // far more than any needs, also on a busy machine
        },
      },
      {
        // The real agent programs: two files at a time, so that they do not starve each other.
        test: {
          name: 'agents',
          include: ['packages/engine/src/**/*.real.test.ts'],
          isolate: false,
          maxWorkers: 2,
          sequence: { groupOrder: 1 },
          testTimeout: 60_000,
        },
      },
      {
        // The built application in a real browser, one test at a time for the same reason.
        test: {
          name: 'road',
          include: ['apps/desktop/test/**/*.test.ts'],
          globalSetup: './scripts/testing/road-build.mjs',
          setupFiles: './scripts/testing/needs-build.mjs',
          isolate: false,
          fileParallelism: false,
          sequence: { groupOrder: 2 },
          testTimeout: 120_000,
          hookTimeout: 120_000,
          expect: { poll: { timeout: 10_000 } },
        },
      },
    ],
  },
})
