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
          isolate: false,
        },
      },
      {
        // A real browser and real agent programs: slow, and one at a time so that they do not starve each other.
        test: {
          name: 'road',
          include: ['apps/desktop/test/**/*.test.ts'],
          globalSetup: './scripts/testing/road-build.mjs',
          setupFiles: './scripts/testing/needs-build.mjs',
          isolate: false,
          fileParallelism: false,
          sequence: { groupOrder: 1 },
          testTimeout: 120_000,
          hookTimeout: 120_000,
        },
      },
    ],
  },
})
