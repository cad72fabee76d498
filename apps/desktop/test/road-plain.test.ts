// All tests of road.test.ts once more, in a browser without isolated apps.
import { afterAll, beforeAll, vi } from 'vitest'

beforeAll(() => void vi.stubEnv('PELMORIA_TEST_MODE', 'plain'))
afterAll(() => void vi.unstubAllEnvs())

// The query makes this another module. Otherwise the file would not run a second time to declare its tests.
const road = './road.test.ts?plain'
await import(road)
